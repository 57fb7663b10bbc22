/*
 * Tests the calculations behind the viewer without rendering a component. Each case spreads its
 * few changes over the default settings, so the expected values also depend on those defaults,
 * such as 36 columns and 10 pixels per column. `Turning` gets a callback that draws nothing, and
 * the tests read its column and row directly. Timers, `fetch` and the console are replaced where a
 * test needs them.
 */
import { frameNames } from './frames';
import { placePicture } from './placing';
import { loadPreset } from './preset';
import { VIEWER_SETTINGS } from './settings';
import { Turning, columnsOfFlick, columnsTurnedAfter } from './turning';

// In the last case, the second column has the number 99 + 1 = 100. It keeps its three digits
// although %CC% asks for two, because padding never shortens a number.
it.each([
  ['in reverse order', { columns: 3, imagesPattern: '%COL.jpg', opositeDirection: true }, ['2.jpg', '1.jpg', '0.jpg']],
  ['in several rows', { columns: 2, rows: 2 }, ['image_0_0.jpg', 'image_1_0.jpg', 'image_0_1.jpg', 'image_1_1.jpg']],
  [
    'with leading zeros',
    { columns: 2, rows: 1, imagesNumbering: 99, imagesNumberingUpDown: 7, imagesPattern: '%RRR%-%CC%' },
    ['007-99', '007-100'],
  ],
])('the 360° viewer finds the file names of pictures that are numbered %s', (_name, settings, names) => {
  expect(frameNames({ ...VIEWER_SETTINGS, ...settings })).toEqual(names);
});

// The drag starts at column 5. Moving -60 pixels gives 5 - 6 = -1, which wraps around to 35, and
// 369 pixels are cut to 36 columns, a full turn. Rows don't wrap: 500 pixels would be 12 rows, but
// the last one is 2.
it.each([
  [9, 0, 5],
  [10, 0, 6],
  [-10, 0, 4],
  [-60, 0, 35],
  [369, 0, 5],
  [0, 90, 5, 2],
  [0, 500, 5, 2],
])('the longer a drag, the further the product turns (%d pixels right, %d down)', (right, down, column, row = 0) => {
  const turning = new Turning({ ...VIEWER_SETTINGS, rows: 3 }, () => undefined);
  turning.column = 5;
  // Remembers column 5 as the start of the drag, so the column has to be set before this call.
  turning.startDrag();
  turning.turnWithDrag(right, down, 0);
  expect([turning.column, turning.row]).toEqual([column, row]);
});

it('after a flick, the product keeps turning, and slows down', () => {
  // After 10 ms, a sixth of 36 columns is covered, and after 20 ms, 36 × (1 - 25/36) = 11. From
  // 370 ms on, the result no longer changes.
  expect([10, 20, 30, 40, 50, 370, 9999].map(ms => columnsTurnedAfter(36, ms))).toEqual([6, 11, 15, 19, 22, 36, 36]);
  // -300 pixels are limited to -15 and multiplied by 1.5. Of these -22.5 columns, about 22.47 are
  // covered after 370 ms, hence -22.
  expect([-300, -40, 0].map(pixels => columnsTurnedAfter(columnsOfFlick(pixels), 370))).toEqual([-22, -6, 0]);
});

it('after a tap on "play" in the mode "oneloop", the product stops after one turn', () => {
  // Has to come before `startAutoRotate`, which creates the interval.
  vi.useFakeTimers();
  const turning = new Turning({ ...VIEWER_SETTINGS, columns: 4, playBtnMode: 'oneloop' }, () => undefined);
  turning.startAutoRotate(-1, 50, true);
  // `advanceTimersByTime` returns `vi`, which is truthy, so each entry is the column after one
  // more tick. The two extra ticks show that the product stays where it stopped.
  const seen = Array.from({ length: 6 }, () => vi.advanceTimersByTime(50) && turning.column);
  expect(seen).toEqual([3, 2, 1, 0, 0, 0]);
  vi.useRealTimers();
});

describe('drawing a picture', () => {
  const [wide, high] = [
    { width: 400, height: 200 },
    { width: 200, height: 400 },
  ];
  const look = (fitmode: string, zoom = 1, panInBounds = false) => ({ fitmode, zoom, panInBounds });
  const still = { x: 0, y: 0 };

  it.each([
    ['"fit" shows a wide picture completely', 'fit', wide, high, { x: 0, y: 150, width: 200, height: 100 }],
    [
      '"left-right" fills the width with a wide picture',
      'left-right',
      wide,
      high,
      { x: 0, y: 150, width: 200, height: 100 },
    ],
    ['"fit" shows a high picture completely', 'fit', high, wide, { x: 150, y: 0, width: 100, height: 200 }],
    [
      '"left-right" fills the width with a high picture',
      'left-right',
      high,
      wide,
      { x: 0, y: -300, width: 400, height: 800 },
    ],
    ['"height" fills the height', 'height', wide, high, { x: -300, y: 0, width: 800, height: 400 }],
  ])('the fit mode %s', (_case, fitmode, picture, canvas, placed) => {
    // The result also contains `pan`, which `toMatchObject` ignores here.
    expect(placePicture(canvas, picture, look(fitmode), still)).toMatchObject(placed);
  });

  it('keeps the same point in the centre when the shopper zooms in', () => {
    // Enlarged three times, the picture measures 600 × 1200, so the finger's way becomes 150 / 600
    // and -60 / 1200.
    const { pan } = placePicture(high, high, look('fit', 3), still, { x: 150, y: -60 });
    expect(pan).toEqual({ x: 0.25, y: -0.05 });
    // Returns which point of the picture is in the middle of the canvas, as fractions of its size.
    // That is 0.5 minus `pan`, whatever the zoom or the canvas.
    const middle = (canvas: typeof high, zoom: number) => {
      const { x, y, width, height } = placePicture(canvas, high, look('fit', zoom), pan);
      return [(canvas.width / 2 - x) / width, (canvas.height / 2 - y) / height];
    };
    for (const seen of [middle(high, 3), middle(high, 9), middle({ width: 1000, height: 700 }, 6)]) {
      expect(seen[0]).toBeCloseTo(0.25);
      expect(seen[1]).toBeCloseTo(0.55);
    }
  });

  it('if "panInBounds" is set, the shopper can’t move the picture beyond its edge', () => {
    // The picture of 600 × 1200 exceeds the canvas by 400 and 800, so it can move by 200 and 400
    // at most, half of that.
    const placed = placePicture(high, high, look('fit', 3, true), still, { x: 999, y: -999 });
    expect(placed).toMatchObject({ x: 0, y: -800 });
    // The returned `pan` is already limited, so using it again must not shift the picture.
    expect(placePicture(high, high, look('fit', 3, true), placed.pan)).toEqual(placed);
  });
});

// `imagesDirectory` has the right type, but the product's folder overrides it. `playBtnMode` may
// be a number although its default is a string.
it('ignores invalid settings in a file for the 360° viewer', async () => {
  const v360config = {
    columns: 24,
    rows: '<b>',
    imagesDirectory: '//elsewhere',
    zoomed: 1,
    playBtnMode: 3,
    mode: null,
  };
  const answer = { v360config, v360navigation: { showPlay: false, btnWidth: 50 } };
  const fetched = vi.spyOn(globalThis, 'fetch').mockResolvedValueOnce(Response.json(answer));
  expect(await loadPreset('shoe.json', 'shoe', '/sides')).toEqual({
    config: { columns: 24, playBtnMode: 3, loaderShow: true, imagesDirectory: '/sides/shoe' },
    navigation: { showPlay: false, btnWidth: 50 },
  });
  expect(fetched).toHaveBeenCalledWith('/sides/shoe.json');
  const told = vi.spyOn(console, 'error').mockImplementation(() => undefined);
  // `fetch` doesn't reject on a 404, so this case depends on the check of `ok`.
  fetched.mockResolvedValueOnce(new Response('', { status: 404 }));
  expect(await loadPreset('shoe.json', 'shoe')).toBeUndefined();
  expect(told).toHaveBeenCalledWith('View360: Load preset failed.');
});

import { replaceLostPictures } from './lost-pictures';

beforeAll(replaceLostPictures);

it.each([
  ['the picture in its attribute “errSrc”', 'missing.png'],
  ['an empty picture', undefined],
])('while a picture can’t be loaded, shows %s instead', (_, sign) => {
  let isThere = false;
  class Answered {
    onload?: () => void;
    set src(_: string) {
      if (isThere) this.onload?.();
    }
  }
  const image = document.body.appendChild(document.createElement('img'));
  image.src = 'rice.png';
  if (sign) image.setAttribute('errSrc', sign);
  vi.stubGlobal('Image', Answered);
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  vi.useFakeTimers();
  image.dispatchEvent(new Event('error'));
  vi.advanceTimersByTime(120_000);
  expect(image.getAttribute('src')).toMatch(sign ?? /^data:/);
  isThere = true;
  dispatchEvent(new Event('online'));
  expect(image.getAttribute('src')).toBe('rice.png');
  image.remove();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it('if a picture for larger windows can’t be loaded, leaves only the one in `src`', () => {
  document.body.innerHTML = '<picture><source srcset="wide.png"><img srcset="large.png 2x" src="rice.png"></picture>';
  document.querySelector('img')!.dispatchEvent(new Event('error'));
  expect(document.body.innerHTML).toBe('<picture><source><img src="rice.png"></picture>');
});

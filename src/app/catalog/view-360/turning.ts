import type { ViewerSettings } from './settings';
import { isMotionUnwanted } from '../../frame/motion';

/**
 * After a flick, the product keeps turning and slows down: every ten milliseconds, it covers a sixth of the remaining
 * way.
 */
const TICK_MS = 10;
const TICKS = 37;
/** If the finger rests this long before it is lifted, the drag isn't a flick, and the product doesn't keep turning. */
const RESTED_MS = 60;
const SAMPLES = 5;
const FASTEST = 15;

export const wrapAround = (value: number, count: number): number => ((value % count) + count) % count;

/**
 * After a flick, the product turns by `way` columns in all. A column is one of the pictures around the product. Returns
 * by how many columns the product has turned after the given time.
 */
export const columnsTurnedAfter = (way: number, milliseconds: number): number =>
  Math.round(way * (1 - (5 / 6) ** Math.min(milliseconds / TICK_MS, TICKS)));

/**
 * Returns by how many columns the product keeps turning after a flick. Each column is a picture of another side of the
 * product. `pixels` is how far the finger moved shortly before it was lifted.
 */
export const columnsOfFlick = (pixels: number): number => Math.max(-FASTEST, Math.min(FASTEST, pixels / 10)) * 1.5;

interface Sample {
  moved: number;
  time: number;
}

/**
 * Stores which side of the product is visible, and turns the product: with a finger, after a flick, and automatically.
 */
export class Turning {
  column = 0;
  row = 0;
  private from = { column: 0, row: 0 };
  private samples: Sample[] = [];
  private isPaused = false;
  private timer?: ReturnType<typeof setInterval>;
  private frame = 0;

  constructor(
    private readonly settings: ViewerSettings,
    private readonly show: () => void,
  ) {}

  /** Call this when a drag begins. Stops or pauses every other movement of the product. */
  startDrag(): void {
    if (this.settings.autoRotateStopOnMove) this.stopAutoRotate();
    cancelAnimationFrame(this.frame);
    this.isPaused = true;
    this.samples = [];
    this.from = { column: this.column, row: this.row };
  }

  /** Turns the product with the finger, which has moved this many pixels to the right and down since `startDrag`. */
  turnWithDrag(right: number, down: number, time: number): void {
    const { columns, rows, xAxisSensitivity, yAxisSensitivity } = this.settings;
    if (right) this.column = wrapAround(this.from.column + Math.trunc(right / xAxisSensitivity), columns);
    if (down) {
      const row = this.from.row + Math.trunc(down / yAxisSensitivity);
      this.row = Math.max(0, Math.min(rows - 1, row));
    }
    this.samples = [...this.samples, { moved: right, time }].slice(-SAMPLES);
    this.show();
  }

  /** Call this when the drag ends. After a flick, the product keeps turning for a moment. */
  endDrag(time: number): void {
    const [first, last] = [this.samples[0], this.samples.at(-1)];
    const way = last && time - last.time < RESTED_MS ? columnsOfFlick(last.moved - first.moved) : 0;
    if (way) this.turnAndSlowDown(way);
    else this.isPaused = false;
  }

  turnFullCircle(): void {
    this.turnAndSlowDown(-this.settings.columns);
  }

  private turnAndSlowDown(way: number): void {
    if (isMotionUnwanted()) return void (this.isPaused = false);
    cancelAnimationFrame(this.frame);
    const [start, from] = [performance.now(), this.column];
    const step = () => {
      const passed = performance.now() - start;
      this.column = wrapAround(from + columnsTurnedAfter(way, passed), this.settings.columns);
      this.show();
      if (passed < TICKS * TICK_MS) this.frame = requestAnimationFrame(step);
      else this.isPaused = false;
    };
    this.frame = requestAnimationFrame(step);
  }

  /**
   * Turns the product until `stopAutoRotate` is called. With `isPlay`, it may stop earlier, for example after one turn.
   * The setting `playBtnMode` says when.
   */
  startAutoRotate(direction?: number, milliseconds = this.settings.autoRotateSpeed, isPlay = false): void {
    this.stopAutoRotate();
    let count = 0;
    this.timer = setInterval(() => {
      if (this.isPaused) return;
      this.turnByOne(direction);
      if (isPlay && this.isPlayFinished(++count)) this.stopAutoRotate();
    }, milliseconds);
  }

  stopAutoRotate(): void {
    clearInterval(this.timer);
  }

  /** Shows the next picture if `direction` is 1, otherwise the previous one. */
  turnByOne(direction = this.settings.autoRotateDirection): void {
    this.column = wrapAround(this.column + (direction === 1 ? 1 : -1), this.settings.columns);
    this.show();
  }

  private isPlayFinished(count: number): boolean {
    const { columns, playBtnMode: mode } = this.settings;
    if (mode === 'loop') return false;
    if (mode === 'oneloop') return count === columns;
    return this.column === (mode === 'firstimage' ? 0 : mode === 'lastimage' ? columns - 1 : Number(mode));
  }

  /** No screen uses this yet. */
  setColumn(column: number): void {
    this.column = wrapAround(column, this.settings.columns);
    this.show();
  }

  setRow(row: number): void {
    this.row = wrapAround(row, this.settings.rows);
    this.show();
  }

  /** Shows the product from about this height, given as an angle. No screen uses this yet. */
  setVerticalAngle(degrees: number): void {
    const { rows, verticalAngles } = this.settings;
    const { from, to } = verticalAngles;
    const angle = Math.max(from, Math.min(to, Math.abs(degrees)));
    this.setRow(Math.min(rows - 1, Math.floor((rows * (angle - from)) / (to - from))));
  }

  stopAllMovement(): void {
    this.stopAutoRotate();
    cancelAnimationFrame(this.frame);
  }
}

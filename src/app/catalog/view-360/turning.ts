import type { ViewerSettings } from './settings';
import { isMotionUnwanted } from '../../frame/motion';

/** A glide slows down: every ten milliseconds it covers a sixth of the way that is left. */
const TICK_MS = 10;
const TICKS = 37;
/** A finger that rested so long before it was lifted doesn't set the product spinning. */
const RESTED_MS = 60;
const SAMPLES = 5;
const FASTEST = 15;

export const wrap = (value: number, count: number): number => ((value % count) + count) % count;

/** How far of its way a glide has come. */
export const glided = (way: number, milliseconds: number): number =>
  Math.round(way * (1 - (5 / 6) ** Math.min(milliseconds / TICK_MS, TICKS)));

/** Columns that a finger, which covered so many pixels between its last samples, lets the product turn on. */
export const flicked = (pixels: number): number => Math.max(-FASTEST, Math.min(FASTEST, pixels / 10)) * 1.5;

interface Sample {
  moved: number;
  time: number;
}

/** Which side of a product is seen, and how that changes: under a finger, after a flick, by itself. */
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

  /** A finger takes hold of the product. */
  hold(): void {
    if (this.settings.autoRotateStopOnMove) this.stopAutoRotate();
    cancelAnimationFrame(this.frame);
    this.isPaused = true;
    this.samples = [];
    this.from = { column: this.column, row: this.row };
  }

  /** It has moved so many pixels to the right and down since then. */
  drag(right: number, down: number, time: number): void {
    const { columns, rows, xAxisSensitivity, yAxisSensitivity } = this.settings;
    if (right) this.column = wrap(this.from.column + Math.trunc(right / xAxisSensitivity), columns);
    if (down) {
      const row = this.from.row + Math.trunc(down / yAxisSensitivity);
      this.row = Math.max(0, Math.min(rows - 1, row));
    }
    this.samples = [...this.samples, { moved: right, time }].slice(-SAMPLES);
    this.show();
  }

  /** The finger lets go: the product turns on, if it was turning. */
  release(time: number): void {
    const [first, last] = [this.samples[0], this.samples.at(-1)];
    const way = last && time - last.time < RESTED_MS ? flicked(last.moved - first.moved) : 0;
    if (way) this.glide(way);
    else this.isPaused = false;
  }

  /** Shows the product from all sides, and ends where it began. */
  turnOnce(): void {
    this.glide(-this.settings.columns);
  }

  private glide(way: number): void {
    if (isMotionUnwanted()) return void (this.isPaused = false);
    cancelAnimationFrame(this.frame);
    const [start, from] = [performance.now(), this.column];
    const step = () => {
      const passed = performance.now() - start;
      this.column = wrap(from + glided(way, passed), this.settings.columns);
      this.show();
      if (passed < TICKS * TICK_MS) this.frame = requestAnimationFrame(step);
      else this.isPaused = false;
    };
    this.frame = requestAnimationFrame(step);
  }

  /** Turns until it is stopped; begun by "play", as long as the settings say. */
  startAutoRotate(direction?: number, milliseconds = this.settings.autoRotateSpeed, isPlay = false): void {
    this.stopAutoRotate();
    let count = 0;
    this.timer = setInterval(() => {
      if (this.isPaused) return;
      this.step(direction);
      if (isPlay && this.isPlayed(++count)) this.stopAutoRotate();
    }, milliseconds);
  }

  stopAutoRotate(): void {
    clearInterval(this.timer);
  }

  /** On to the next side, or back to the one before. */
  step(direction = this.settings.autoRotateDirection): void {
    this.column = wrap(this.column + (direction === 1 ? 1 : -1), this.settings.columns);
    this.show();
  }

  private isPlayed(count: number): boolean {
    const { columns, playBtnMode: mode } = this.settings;
    if (mode === 'loop') return false;
    if (mode === 'oneloop') return count === columns;
    return this.column === (mode === 'firstimage' ? 0 : mode === 'lastimage' ? columns - 1 : Number(mode));
  }

  /** No screen uses it so far. */
  setColumn(column: number): void {
    this.column = wrap(column, this.settings.columns);
    this.show();
  }

  setRow(row: number): void {
    this.row = wrap(row, this.settings.rows);
    this.show();
  }

  /** Shows the row that was photographed from about that height; no screen uses it so far. */
  setVerticalAngle(degrees: number): void {
    const { rows, verticalAngles } = this.settings;
    const { from, to } = verticalAngles;
    const angle = Math.max(from, Math.min(to, Math.abs(degrees)));
    this.setRow(Math.min(rows - 1, Math.floor((rows * (angle - from)) / (to - from))));
  }

  /** Nothing moves any more. */
  stop(): void {
    this.stopAutoRotate();
    cancelAnimationFrame(this.frame);
  }
}

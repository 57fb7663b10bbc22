/*
 * Shows small pieces that shrink and grow one after another over a translucent layer. The name of
 * the animation does two jobs: it is looked up in a table for the number of pieces, and as a CSS
 * class it sets their shape, round if it contains "ball" and tall if it contains "line". Each
 * piece gets its position in `--at`, from which the stylesheet calculates the delay of its
 * animation.
 */
import { Component, computed, input } from '@angular/core';

/** Number of moving pieces in each animation. */
const PIECES: Record<string, number> = {
  'ball-pulse': 3,
  'ball-grid-pulse': 9,
  'square-spin': 1,
  'ball-pulse-rise': 5,
  'ball-rotate': 1,
  'cube-transition': 2,
  'ball-zig-zag': 2,
  'ball-zig-zag-deflect': 2,
  'ball-triangle-path': 3,
  'ball-scale': 1,
  'ball-grid-beat': 9,
  'line-scale': 5,
  'line-scale-party': 4,
  'ball-scale-multiple': 3,
  'ball-pulse-sync': 3,
  'ball-beat': 3,
  'line-scale-pulse-out': 5,
  'line-scale-pulse-out-rapid': 5,
  'ball-scale-ripple': 1,
  'ball-scale-ripple-multiple': 3,
  'ball-spin-fade-loader': 8,
  'line-spin-fade-loader': 8,
};

/** Shown while the pictures are loading, instead of the ring with the percentage. */
@Component({
  selector: 'view-360-loading-animation',
  template: `
    <div [class]="name()" [style.color]="colour()">
      @for (piece of pieces(); track piece) {
        <i [style.--at]="piece"></i>
      }
    </div>
  `,
  styles: `
    :host {
      position: absolute;
      inset: 0;
      display: grid;
      place-items: center;
      background: rgb(255 255 255 / 50%);
      pointer-events: none;
    }

    /* Balls, lines or squares, depending on the animation's name. They shrink one after another. */
    div {
      display: flex;
      flex-wrap: wrap;
      gap: 4px;
      max-width: 50px;
    }

    i {
      width: 14px;
      height: 14px;
      background: currentcolor;
      animation: shrink 0.9s calc(var(--at) * 0.12s) ease-in-out infinite alternate;

      [class*='ball'] > & {
        border-radius: 50%;
      }

      [class*='line'] > & {
        width: 4px;
        height: 32px;
      }
    }

    @keyframes shrink {
      to {
        transform: scale(0.3);
      }
    }
  `,
})
export class View360LoadingAnimation {
  readonly name = input.required<string>();
  /**
   * Reaches the pieces as the text colour of their container, through `currentcolor`.
   */
  readonly colour = input.required<string>();
  /**
   * "ball-pulse" gives [0, 1, 2], so the delays are 0, 0.12 and 0.24 seconds. A name that isn't in
   * the table gives no pieces, which leaves just the layer.
   */
  protected readonly pieces = computed(() => Array.from({ length: PIECES[this.name()] ?? 0 }, (_, at) => at));
}

import { Component, computed, input } from '@angular/core';

/** How many pieces each animation moves. */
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

/** Something that moves while pictures come, in place of the ring with the percentage. */
@Component({
  selector: 'view-360-loading-animation',
  template: `
    <div class="loader" [class]="name()" [style.color]="colour()" [style.--count]="pieces().length">
      @for (piece of pieces(); track piece) {
        <i [style.--at]="piece"></i>
      }
    </div>
  `,
  styleUrl: './loading-animation.scss',
})
export class View360LoadingAnimation {
  readonly name = input.required<string>();
  readonly colour = input.required<string>();
  protected readonly pieces = computed(() => Array.from({ length: PIECES[this.name()] ?? 0 }, (_, at) => at));
}

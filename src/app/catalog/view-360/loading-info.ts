/*
 * Covers the pictures with a layer and draws a ring above it, which fills clockwise from the top
 * as the percentage grows. The caller's look is laid over the defaults, and the template reads
 * just the merged result. Because the arc has a `pathLength` of 100, the percentage serves
 * directly as the length of its dash. Pointer events pass through to what lies beneath.
 */
import { Component, computed, input } from '@angular/core';

/** The look of the ring that shows the percentage while the pictures are loading. */
export interface LoadingInfoSettings {
  /**
   * If false, the layer disappears together with the ring.
   */
  display: boolean;
  /**
   * An empty text gets no paragraph, so it takes up no room.
   */
  loadingTitle: string;
  loadingSubtitle: string;
  loadingMessage: string;
  /** Colour of the layer between the pictures and the progress ring. */
  modalBackground: string;
  /**
   * Applies to the layer alone. The ring and the texts stay opaque, because they are beside it and
   * not inside it.
   */
  modalOpacity: number;
  /** In pixels. */
  circleWidth: number;
  /**
   * The line is centred on its radius. With a width of 70 and a line of 10, the radius is 30, so
   * the line reaches from 25 to 35, and the filled circle inside gets the radius 25.
   */
  circleLineWidth: number;
  circleLineColor: string;
  circleBackgroundColor: string;
}

const SETTINGS: LoadingInfoSettings = {
  display: true,
  loadingTitle: '',
  loadingSubtitle: '',
  loadingMessage: '',
  modalBackground: '#FFF',
  modalOpacity: 0.5,
  circleWidth: 70,
  circleLineWidth: 10,
  circleLineColor: '#555',
  circleBackgroundColor: '#FFF',
};

@Component({
  selector: 'view-360-loading-info',
  template: `
    @let look = settings();
    @if (look.display) {
      <div class="veil" [style.background]="look.modalBackground" [style.opacity]="look.modalOpacity"></div>
      <div class="info" role="progressbar" [attr.aria-valuenow]="percent()">
        @for (text of [look.loadingTitle, look.loadingSubtitle, look.loadingMessage]; track $index) {
          @if (text) {
            <p>{{ text }}</p>
          }
        }
        @let size = look.circleWidth;
        @let radius = (size - look.circleLineWidth) / 2;
        <svg [attr.width]="size" [attr.height]="size">
          <circle
            cx="50%"
            cy="50%"
            [attr.r]="atLeast0(radius - look.circleLineWidth / 2)"
            [attr.fill]="look.circleBackgroundColor"
          />
          <circle
            class="arc"
            cx="50%"
            cy="50%"
            fill="none"
            pathLength="100"
            [attr.r]="atLeast0(radius)"
            [attr.stroke]="look.circleLineColor"
            [attr.stroke-width]="look.circleLineWidth"
            [attr.stroke-dasharray]="percent() + ' 100'"
          />
          <text x="50%" y="50%">{{ percent() }}%</text>
        </svg>
      </div>
    }
  `,
  styles: `
    :host,
    .veil {
      position: absolute;
      inset: 0;
    }

    :host {
      display: grid;
      place-items: center;
      pointer-events: none;
    }

    .info {
      position: relative;
      text-align: center;
    }

    .arc {
      transform: rotate(-90deg);
      transform-origin: center;
    }

    text {
      font-size: var(--size-s);
      text-anchor: middle;
      dominant-baseline: central;
    }
  `,
})
export class View360LoadingInfo {
  readonly percent = input.required<number>();
  readonly look = input<Partial<LoadingInfoSettings>>({});
  /**
   * A partial look is enough, since missing keys keep their defaults.
   */
  protected readonly settings = computed(() => ({ ...SETTINGS, ...this.look() }));
  /**
   * A line that is wide compared with the ring would give a negative radius, which SVG doesn't
   * allow.
   */
  protected readonly atLeast0 = (value: number) => Math.max(0, value);
}

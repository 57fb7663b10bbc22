import { Component, ElementRef, NgZone, OnChanges, computed, effect, inject, input, viewChild } from '@angular/core';
import { arrowOf, followDrag } from '../../../frame/widgets/follow-drag';
import { IconButton } from '../../../frame/widgets/icon-button';
import { IMAGE_ZOOM_MODES, ImageZoomMode, ZOOM_CONTROLS_ZOOM_OPTIONS } from '../../../product/enums';
import { QvImagesLoader } from '../../../product/images-loader';
import type { Point, Size } from '../../view-360/placing';
import { fitIntoFrame, limitOffset } from './zoomed';

/** A zoom factor: 3 shows the picture three times as large. It may also be a function that returns the factor. */
type Factor = number | (() => number);
/** A step of the zoom buttons. A new picture starts at the step with `isDefault`, or else at the first one. */
type ZoomStep = Factor | { value: Factor; isDefault?: boolean };

const GLASS_ZOOM = 2;
/** Diameter of the magnifying glass in pixels, as in the style sheet. */
const LENS = 160;
const MIDDLE: Point = { x: 0, y: 0 };

/** A picture that can be enlarged in steps and moved, or viewed through a magnifying glass that follows the mouse. */
@Component({
  selector: 'qv-image-zoom',
  imports: [IconButton],
  templateUrl: './image-zoom.html',
  styleUrl: './image-zoom.scss',
  host: {
    '(mousemove)': 'updateMagnifier($event)',
    '(mouseleave)': 'glass = undefined',
    '(keydown)': 'moveWithArrowKeys($event)',
    // Turning the phone changes how far the enlarged picture can be moved.
    '(window:resize)': 'moveTo(offset)',
  },
})
export class QvImageZoom implements OnChanges {
  private readonly frame = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly loader = inject(QvImagesLoader);
  private readonly area = viewChild<ElementRef<HTMLElement>>('area');
  private readonly picture = viewChild.required<ElementRef<HTMLImageElement>>('picture');

  readonly image = input.required<string>();
  /** URL of a larger version. In the mode with zoom buttons, it replaces the picture when it is loaded. */
  readonly zoomedImage = input<string>();
  readonly alt = input('');
  readonly mode = input<ImageZoomMode>(IMAGE_ZOOM_MODES.MAGNIFYING_GLASS);
  readonly glassZoom = input<number>();
  readonly controlsZoom = input<readonly ZoomStep[]>(ZOOM_CONTROLS_ZOOM_OPTIONS);

  protected readonly modes = IMAGE_ZOOM_MODES;
  protected readonly steps = computed(() =>
    this.controlsZoom().map(step => (typeof step === 'object' ? step : { value: step, isDefault: false })),
  );
  protected calcImageUrl = '';
  protected step = 0;
  /**
   * How far the shopper has moved the picture, in pixels without the zoom: at a zoom factor of 3, a drag by 30 pixels
   * counts as 10.
   */
  protected offset = MIDDLE;
  /** Position of the magnifying glass, and size and position of the enlarged picture inside it. */
  protected glass?: Point & Size & { left: number; top: number };

  constructor() {
    const zone = inject(NgZone);
    effect(() => {
      const area = this.area()?.nativeElement;
      if (area) zone.runOutsideAngular(() => this.enableDragging(area));
    });
  }

  /** Resets the zoom and the position when the picture or the settings change. */
  ngOnChanges(): void {
    const [image, zoomed] = [this.image(), this.zoomedImage()];
    this.calcImageUrl = '';
    this.glass = undefined;
    this.offset = MIDDLE;
    this.step = Math.max(
      0,
      this.steps().findIndex(({ isDefault }) => isDefault),
    );
    if (!zoomed) return;
    void this.loader.load(zoomed).then(isThere => {
      const isCurrent = this.image() === image && this.zoomedImage() === zoomed;
      if (isThere && isCurrent && this.mode() === IMAGE_ZOOM_MODES.ZOOM_CONTROLS) this.calcImageUrl = zoomed;
    });
  }

  protected zoomToStep(step: number): void {
    this.step = Math.max(0, Math.min(this.steps().length - 1, step));
    this.moveTo(this.offset);
  }

  /** Moves the enlarged picture, but not beyond its edges. */
  protected moveTo(wanted: Point): void {
    if (this.mode() !== IMAGE_ZOOM_MODES.ZOOM_CONTROLS) return;
    const { zoomFactor } = this;
    const { x, y } = (this.offset = limitOffset(wanted, this.shownSize, this.frameSize, zoomFactor));
    this.picture().nativeElement.style.transform = `scale(${zoomFactor}) translate(${x}px, ${y}px)`;
  }

  protected moveWithArrowKeys(event: KeyboardEvent): void {
    const arrow = arrowOf(event);
    if (!arrow || this.mode() !== IMAGE_ZOOM_MODES.ZOOM_CONTROLS) return;
    event.preventDefault();
    const { width, height } = this.frameSize;
    const by = 8 * this.zoomFactor;
    this.moveTo({ x: this.offset.x - (arrow[0] * width) / by, y: this.offset.y - (arrow[1] * height) / by });
  }

  protected updateMagnifier({ clientX, clientY }: MouseEvent): void {
    if (this.mode() !== IMAGE_ZOOM_MODES.MAGNIFYING_GLASS) return;
    const factor = Number(this.glassZoom()) || GLASS_ZOOM;
    const { left, top, width, height } = this.frame.getBoundingClientRect();
    const shown = this.shownSize;
    const [x, y] = [clientX - left, clientY - top];
    const inPicture = { x: x - (width - shown.width) / 2, y: y - (height - shown.height) / 2 };
    const isOver = (at: number, size: number) => at > 0 && at < size;
    this.glass =
      isOver(inPicture.x, shown.width) && isOver(inPicture.y, shown.height)
        ? {
            x,
            y,
            width: shown.width * factor,
            height: shown.height * factor,
            left: LENS / 2 - inPicture.x * factor,
            top: LENS / 2 - inPicture.y * factor,
          }
        : undefined;
  }

  private enableDragging(area: HTMLElement): void {
    let from = MIDDLE;
    followDrag(area, {
      hold: () => (from = this.offset),
      move: (x, y) => this.moveTo({ x: from.x + x / this.zoomFactor, y: from.y + y / this.zoomFactor }),
    });
  }

  private get zoomFactor(): number {
    const { value } = this.steps()[this.step];
    return typeof value === 'function' ? value() : value;
  }

  private get frameSize(): Size {
    return { width: this.frame.clientWidth, height: this.frame.clientHeight };
  }

  private get shownSize(): Size {
    const { naturalWidth: width, naturalHeight: height } = this.picture().nativeElement;
    return fitIntoFrame({ width, height }, this.frameSize);
  }
}

import {
  AfterViewInit,
  Component,
  DestroyRef,
  ElementRef,
  NgZone,
  OnDestroy,
  OnInit,
  computed,
  inject,
  input,
  viewChild,
} from '@angular/core';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { arrowOf, followDrag } from '../../frame/widgets/follow-drag';
import { IconButton } from '../../frame/widgets/icon-button';
import { BUTTONS, ViewerButton } from './buttons';
import { View360Loader, frameNames, isLoaded } from './frames';
import { View360LoadingAnimation } from './loading-animation';
import { LoadingInfoSettings, View360LoadingInfo } from './loading-info';
import { Placed, Point, Size, placePicture } from './placing';
import { NAVIGATION_SETTINGS, NavigationSettings, VIEWER_SETTINGS, ViewerSettings } from './settings';
import { Turning } from './turning';

/**
 * Called at the first step of zooming in, or at the last step of zooming out. `zoomIndex` is the index of the new step
 * in the setting `zoomMultipliers`.
 */
export type ZoomHook = (event: { zoomIndex?: number }) => unknown;

/** The pictures of a product are numbered by row and column. More rows or columns than this can only be a mistake. */
const MOST = 360;
/** Highest pixel ratio of the canvas. A higher one would cost a phone memory and time without a visible difference. */
const SHARPEST = 2;
const NOWHERE: Point = { x: 0, y: 0 };
const FULL_SIZE_LOOK: Partial<LoadingInfoSettings> = {
  display: false,
  circleLineWidth: 25,
  circleLineColor: '#AAAAAA',
  modalOpacity: 0,
  loadingTitle: 'Loading fullsize images...',
  circleWidth: 50,
};

/**
 * Shows a product that was photographed from all sides. It turns when the shopper drags it. `config` is read only once.
 */
@Component({
  selector: 'view-360',
  imports: [IconButton, QvIcon, TranslatePipe, View360LoadingAnimation, View360LoadingInfo],
  templateUrl: './view-360.html',
  styleUrl: './view-360.scss',
  host: {
    '[class]': 'settings.mode',
    '(document:fullscreenchange)': 'updateFullscreen()',
    '(keydown)': 'moveWithArrowKeys($event)',
    '(click)': '$event.stopPropagation()',
  },
})
export class View360 implements OnInit, AfterViewInit, OnDestroy {
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly zone = inject(NgZone);
  private readonly destroyRef = inject(DestroyRef);
  private readonly box = viewChild.required<ElementRef<HTMLElement>>('box');
  private readonly canvas = viewChild.required<ElementRef<HTMLCanvasElement>>('canvas');
  private readonly area = viewChild.required<ElementRef<HTMLElement>>('area');

  readonly config = input<Partial<ViewerSettings>>({});
  readonly navigation = input<Partial<NavigationSettings>>({});
  readonly loaderInfoConfig = input<Partial<LoadingInfoSettings>>({});
  readonly fullSizeLoaderInfoConfig = input<Partial<LoadingInfoSettings>>({});
  /** Called before the first step of zooming in. If it returns false or 0, the product isn't enlarged. */
  readonly minZoomIn = input<ZoomHook>();
  /** Called when the shopper has zoomed out completely. If it returns false or 0, "zoom out" isn't dimmed. */
  readonly maxZoomOut = input<ZoomHook>();

  protected readonly all = BUTTONS;
  protected readonly buttons = computed(() => ({ ...NAVIGATION_SETTINGS, ...this.navigation() }));
  protected readonly fullSizeLook = computed(() => ({ ...FULL_SIZE_LOOK, ...this.fullSizeLoaderInfoConfig() }));
  protected settings: ViewerSettings = VIEWER_SETTINGS;
  /** Whether the viewer has finished loading the pictures. Some may have failed. The larger pictures don't count. */
  protected smallLoaded = false;
  protected percent = 0;
  protected fullSizePercent = 100;
  protected isHintRead = false;
  /** The viewer's size in pixels, for the modes "fixed" and "fit". */
  protected size?: Size;
  /** The viewer's aspect ratio, for modes in which the pictures determine its height. */
  protected proportion?: string;
  /** Whether the viewer covers the window, because the browser can't show it in fullscreen. */
  protected isFilling = false;
  isFullscreen = false;

  private turning!: Turning;
  private frames!: View360Loader;
  private fullSizeFrames?: View360Loader;
  private sources: string[] = [];
  private currentZoom = 1;
  private moveMode: 'ROTATE' | 'PAN' = 'ROTATE';
  private isZoomInDimmed = false;
  private isZoomOutDimmed = true;
  /** How far the picture was moved: `pan` in fractions of its size, and `finger` in pixels during the current drag. */
  private pan = NOWHERE;
  private finger = NOWHERE;
  private ratio = 1;
  private drawing = 0;
  /** Whether the shopper is holding a button that turns the product. */
  private isTurning = false;
  private readonly resized = new ResizeObserver(() => this.resizeCanvas());

  ngOnInit(): void {
    const given = { ...VIEWER_SETTINGS, ...this.config() };
    this.settings = { ...given, columns: Math.min(given.columns, MOST), rows: Math.min(given.rows, MOST) };
    const { mode, imagesDirectory, width, height } = this.settings;
    const { clientWidth, clientHeight } = this.host;
    if (mode === 'fixed') this.size = { width, height };
    else if (mode === 'fit') this.size = { width: clientWidth, height: clientHeight };
    this.sources = frameNames(this.settings);
    this.frames = new View360Loader(imagesDirectory, this.sources);
    this.turning = new Turning(this.settings, () => this.scheduleDrawing());
  }

  ngAfterViewInit(): void {
    this.resized.observe(this.box().nativeElement);
    this.zone.runOutsideAngular(() =>
      followDrag(this.area().nativeElement, {
        hold: () => this.startDrag(),
        move: (x, y, time) => this.turnOrPan(x, y, time),
        release: time => this.endDrag(time),
      }),
    );
    void this.load();
  }

  ngOnDestroy(): void {
    this.resized.disconnect();
    this.turning.stopAllMovement();
    cancelAnimationFrame(this.drawing);
    this.frames.cancelAndRelease();
    this.fullSizeFrames?.cancelAndRelease();
    // Frees the memory of the canvas at once.
    this.canvas().nativeElement.width = 0;
  }

  private async load(): Promise<void> {
    const { settings, frames, turning } = this;
    const { columns, initialImage, loadFirstImage } = settings;
    if (!this.sources.length) return;
    const isEarly = settings.loadOnPageLoad && document.readyState !== 'complete';
    const ready = isEarly && new Promise(resolve => addEventListener('load', resolve, { once: true }));
    if (!loadFirstImage) await ready;
    void frames.load(initialImage).then(() => this.showFirstPicture());
    await ready;
    await frames.loadAll(percent => (this.percent = percent));
    if (this.destroyRef.destroyed) return;
    this.smallLoaded = true;
    turning.column = initialImage % columns;
    turning.row = Math.floor(initialImage / columns);
    this.scheduleDrawing();
    this.zone.runOutsideAngular(() => {
      if (settings.autoRotate) turning.startAutoRotate();
      else if (settings.oneTurnOnStartUp) turning.turnFullCircle();
    });
  }

  /**
   * Shows the first picture until all are loaded. If the pictures determine the viewer's height, also sets its aspect
   * ratio.
   */
  private showFirstPicture(): void {
    const { currentPicture } = this;
    if (!isLoaded(currentPicture)) return;
    if (/^responsive(-width)?$/.test(this.settings.mode)) {
      this.proportion = `${currentPicture.naturalWidth} / ${currentPicture.naturalHeight}`;
    }
    this.scheduleDrawing();
  }

  private startDrag(): void {
    if (this.settings.hideOnMouseTurnMeOn) this.zone.run(() => (this.isHintRead = true));
    this.turning.startDrag();
  }

  private turnOrPan(x: number, y: number, time: number): void {
    if (!this.smallLoaded) return;
    if (!this.isPanMode) return this.turning.turnWithDrag(x, y, time);
    this.finger = { x, y };
    this.scheduleDrawing();
  }

  private endDrag(time: number): void {
    this.finishPan();
    this.turning.endDrag(time);
  }

  /** Ends a move of the picture, which stays at its new place. */
  private finishPan(): void {
    const { currentPicture } = this;
    if (isLoaded(currentPicture)) this.pan = this.placeCurrent(currentPicture).pan;
    this.finger = NOWHERE;
  }

  /** Turns or moves the product with the arrow keys. */
  protected moveWithArrowKeys(event: KeyboardEvent): void {
    const arrow = arrowOf(event);
    if (!arrow || !this.smallLoaded) return;
    event.preventDefault();
    const [x, y] = arrow;
    if (this.isPanMode) {
      const { clientWidth, clientHeight } = this.box().nativeElement;
      this.finger = { x: (-x * clientWidth) / 8, y: (-y * clientHeight) / 8 };
      this.finishPan();
    } else if (x) {
      this.turning.turnByOne(x);
    } else {
      const { row } = this.turning;
      this.turning.setRow(Math.max(0, Math.min(this.settings.rows - 1, row + y)));
    }
    this.scheduleDrawing();
  }

  /** Turns the product while the button is held. */
  protected startTurning({ turns }: ViewerButton, event: PointerEvent | KeyboardEvent): void {
    const isPress = 'key' in event ? event.key === 'Enter' || event.key === ' ' : !event.button;
    if (!turns || !isPress) return;
    if ('key' in event) event.preventDefault();
    else (event.currentTarget as HTMLElement).setPointerCapture(event.pointerId);
    if (this.isTurning) return;
    this.isTurning = true;
    this.turning.turnByOne(turns);
    this.zone.runOutsideAngular(() => this.turning.startAutoRotate(turns, this.buttons().turnSpeed));
  }

  protected stopTurning(): void {
    if (this.isTurning) this.turning.stopAutoRotate();
    this.isTurning = false;
  }

  protected handleClick(button: ViewerButton, { detail }: MouseEvent): void {
    button.press?.(this);
    // Screen readers only emit a click. Then the product turns by one picture.
    if (button.turns && !detail) this.turning.turnByOne(button.turns);
  }

  protected isDimmed({ name }: ViewerButton): boolean {
    if (name === 'ZoomIn') return this.isZoomInDimmed;
    return name === 'ZoomOut' && this.isZoomOutDimmed && !this.buttons().zoomOutEnabled;
  }

  startAutoRotate(): void {
    this.zone.runOutsideAngular(() => this.turning.startAutoRotate(undefined, undefined, true));
  }

  stopAutoRotate(): void {
    this.turning.stopAutoRotate();
  }

  get isPanMode(): boolean {
    return this.moveMode === 'PAN';
  }

  setMoveMode(mode: 'ROTATE' | 'PAN'): void {
    this.moveMode = mode;
  }

  zoomIn(): void {
    const { zoomMultipliers: steps } = this.settings;
    const zoomIndex = steps.findIndex(step => step > this.currentZoom);
    if (zoomIndex < 0) return;
    this.isZoomOutDimmed = false;
    if (zoomIndex === 1 && isRefused(this.minZoomIn()?.({ zoomIndex }))) return;
    this.setZoom(steps[zoomIndex]);
    if (this.buttons().autoPan) this.moveMode = 'PAN';
    this.isZoomInDimmed = zoomIndex === steps.length - 1;
  }

  zoomOut(): void {
    const { zoomMultipliers: steps } = this.settings;
    const below = steps.findLastIndex(step => step < this.currentZoom);
    const zoomIndex = below < 0 ? undefined : below;
    if (zoomIndex !== undefined) {
      if (!zoomIndex) this.resetAutoPan();
      this.setZoom(steps[zoomIndex]);
      this.isZoomInDimmed = false;
    }
    if (!zoomIndex && !isRefused(this.maxZoomOut()?.({ zoomIndex }))) this.isZoomOutDimmed = true;
  }

  resetZoom(): void {
    this.resetAutoPan();
    this.pan = NOWHERE;
    this.isZoomOutDimmed = true;
    this.isZoomInDimmed = false;
    this.setZoom(this.settings.zoomMultipliers[0]);
  }

  private resetAutoPan(): void {
    if (!this.buttons().autoPan) return;
    this.pan = this.finger = NOWHERE;
    this.moveMode = 'ROTATE';
  }

  private setZoom(factor: number): void {
    const { loadFullSizeImagesOnZoom: from } = this.settings;
    this.currentZoom = factor;
    this.scheduleDrawing();
    if (factor !== 1 && (from === true || (from && factor >= from))) this.loadFullSize();
  }

  /** Begins to load the larger pictures, if there are any, to replace the small ones. Does so only once. */
  private loadFullSize(): void {
    const { fullSizeImagesDirectory: directory } = this.settings;
    if (!directory || this.fullSizeFrames) return;
    this.fullSizeFrames = new View360Loader(directory, this.sources);
    this.fullSizePercent = 0;
    void this.fullSizeFrames.loadAll(percent => {
      this.fullSizePercent = percent;
      this.scheduleDrawing();
    });
  }

  toggleFullscreen(): void {
    const box = this.box().nativeElement;
    if (document.fullscreenElement === box) return void document.exitFullscreen();
    const toggleFilling = () => {
      this.isFilling = !this.isFilling;
      this.updateFullscreen();
    };
    if (document.fullscreenEnabled && !this.isFilling) box.requestFullscreen().catch(toggleFilling);
    else toggleFilling();
  }

  protected updateFullscreen(): void {
    this.isFullscreen = this.isFilling || document.fullscreenElement === this.box().nativeElement;
    if (this.isFullscreen && this.settings.loadFullSizeImagesOnFullscreen) this.loadFullSize();
  }

  private resizeCanvas(): void {
    const { clientWidth, clientHeight } = this.box().nativeElement;
    const canvas = this.canvas().nativeElement;
    this.ratio = Math.min(devicePixelRatio, SHARPEST);
    canvas.width = clientWidth * this.ratio;
    canvas.height = clientHeight * this.ratio;
    this.draw();
  }

  private get currentPicture(): HTMLImageElement | undefined {
    const { column, row } = this.turning;
    const index = this.smallLoaded ? column + row * this.settings.columns : this.settings.initialImage;
    const large = this.fullSizeFrames?.images[index];
    return isLoaded(large) ? large : this.frames.images[index];
  }

  private placeCurrent({ naturalWidth: width, naturalHeight: height }: HTMLImageElement): Placed {
    const { ratio, finger, settings, currentZoom: zoom } = this;
    const moved = { x: finger.x * ratio, y: finger.y * ratio };
    return placePicture(this.canvas().nativeElement, { width, height }, { ...settings, zoom }, this.pan, moved);
  }

  /** Draws the picture in the next frame. Several calls before that cause only one drawing. */
  private scheduleDrawing(): void {
    if (this.destroyRef.destroyed) return;
    this.drawing ||= this.zone.runOutsideAngular(() => requestAnimationFrame(() => this.draw()));
  }

  private draw(): void {
    this.drawing = 0;
    const canvas = this.canvas().nativeElement;
    const context = canvas.getContext('2d')!;
    context.clearRect(0, 0, canvas.width, canvas.height);
    const { currentPicture } = this;
    if (!isLoaded(currentPicture)) return;
    const { x, y, width, height } = this.placeCurrent(currentPicture);
    context.globalAlpha = this.settings.opacity;
    context.drawImage(currentPicture, x, y, width, height);
  }
}

const isRefused = (answer: unknown): boolean => answer === false || answer === 0;

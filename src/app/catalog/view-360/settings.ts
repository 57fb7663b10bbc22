/** How a 360° viewer loads and shows the pictures of a product. */
export interface ViewerSettings {
  mode: ViewerMode;
  /** Size in pixels, used only by the mode "fixed". */
  width: number;
  height: number;
  /** "left-right" fills the width, "fit" shows the whole picture, anything else fills the height. */
  fitmode: string;
  opacity: number;
  /** Number of heights from which the product was photographed. */
  rows: number;
  /** Number of pictures in one turn. */
  columns: number;
  /**
   * Pattern of the file names. %COL and %ROW are replaced by the numbers of the column and the row, %CCC% and %RRR% by
   * these numbers with three digits.
   */
  imagesPattern: string;
  imagesDirectory: string;
  /** Folder with larger pictures of the same names, for an enlarged product and for fullscreen. */
  fullSizeImagesDirectory: string;
  /** The numbers with which the columns and rows begin in the file names. */
  imagesNumbering: number;
  imagesNumberingUpDown: number;
  /** Whether to show the columns, or the rows, in the reverse order of their numbers. */
  opositeDirection: boolean;
  opositeDirectionUpDown: boolean;
  initialImage: number;
  /** Whether to wait with the pictures until the page is loaded. With `loadFirstImage`, the first one doesn't wait. */
  loadOnPageLoad: boolean;
  loadFirstImage: boolean;
  /**
   * Whether to load larger pictures when the product is enlarged. A number, such as 2, is the smallest enlargement for
   * which they are loaded.
   */
  loadFullSizeImagesOnZoom: boolean | number;
  loadFullSizeImagesOnFullscreen: boolean;
  /** The steps of enlarging, in ascending order. */
  zoomMultipliers: readonly number[];
  /** How many pixels a finger has to move to show the next picture. */
  xAxisSensitivity: number;
  yAxisSensitivity: number;
  oneTurnOnStartUp: boolean;
  autoRotate: boolean;
  /** 1 for forward, any other number for backward. */
  autoRotateDirection: number;
  /** Milliseconds per picture. */
  autoRotateSpeed: number;
  autoRotateStopOnMove: boolean;
  /**
   * When the product stops after a tap on "play": never ("loop"), after one turn ("oneloop"), at the first or last
   * picture of a turn ("firstimage", "lastimage"), or at the picture with this number, counted from 0.
   */
  playBtnMode: string | number;
  /** Whether the enlarged picture can't be moved beyond its edges. */
  panInBounds: boolean;
  verticalAngles: { from: number; to: number };
  /** Whether to show a hint that the product can be turned. */
  showTurnMeOn: boolean;
  hideOnMouseTurnMeOn: boolean;
  /** Whether to show an animation instead of the ring with the percentage. */
  loaderShow: boolean;
  loaderColor: string;
  loaderClassname: string;
}

/** The "lightbox" modes fill the dialog of `View360Lightbox`. */
export type ViewerMode =
  | 'fixed'
  | 'fit'
  | 'fullscreen'
  | 'responsive'
  | 'responsive-width'
  | 'responsive-fit'
  | 'lightbox'
  | 'lightbox-responsive'
  | 'lightbox-css';

export const VIEWER_SETTINGS: ViewerSettings = {
  mode: 'fixed',
  width: 620,
  height: 350,
  fitmode: 'left-right',
  opacity: 1,
  rows: 1,
  columns: 36,
  imagesPattern: 'image_%COL_%ROW.jpg',
  imagesDirectory: '.',
  fullSizeImagesDirectory: '',
  imagesNumbering: 0,
  imagesNumberingUpDown: 0,
  opositeDirection: false,
  opositeDirectionUpDown: false,
  initialImage: 0,
  loadOnPageLoad: false,
  loadFirstImage: true,
  loadFullSizeImagesOnZoom: true,
  loadFullSizeImagesOnFullscreen: true,
  zoomMultipliers: [1, 1.2, 1.5, 2, 3],
  xAxisSensitivity: 10,
  yAxisSensitivity: 40,
  oneTurnOnStartUp: true,
  autoRotate: false,
  autoRotateDirection: 1,
  autoRotateSpeed: 50,
  autoRotateStopOnMove: true,
  playBtnMode: 'loop',
  panInBounds: false,
  verticalAngles: { from: 15, to: 45 },
  showTurnMeOn: false,
  hideOnMouseTurnMeOn: false,
  loaderShow: false,
  loaderColor: '#dddddd',
  loaderClassname: 'ball-pulse',
};

/** The buttons of a 360° viewer, and what they do. */
export interface NavigationSettings {
  showButtons: boolean;
  /** Whether to show the buttons that switch between turning and moving. Each of them also has its own setting. */
  showTool: boolean;
  showRotate: boolean;
  showMove: boolean;
  showPlay: boolean;
  showPause: boolean;
  showTurn: boolean;
  /** Milliseconds per picture while a button is held. */
  turnSpeed: number;
  showZoom: boolean;
  /** Whether "zoom out" is never dimmed, even if the product isn't enlarged. */
  zoomOutEnabled: boolean;
  /** Whether a drag on an enlarged product moves it instead of turning it. */
  autoPan: boolean;
  showFullscreen: boolean;
  showClose: boolean;
  /** Whether the shopper can turn and move the product by dragging it. */
  clickableArea: boolean;
  btnMargin: number;
  btnWidth?: number;
  btnHeight?: number;
  align: 'left' | 'center' | 'right';
  orientation: 'horizontal' | 'vertical';
}

export const NAVIGATION_SETTINGS: NavigationSettings = {
  showButtons: true,
  showTool: true,
  showRotate: true,
  showMove: true,
  showPlay: true,
  showPause: true,
  showTurn: true,
  turnSpeed: 40,
  showZoom: true,
  zoomOutEnabled: false,
  autoPan: false,
  showFullscreen: true,
  showClose: true,
  clickableArea: true,
  btnMargin: 5,
  align: 'center',
  orientation: 'horizontal',
};

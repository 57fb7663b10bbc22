/** How a viewer takes and shows the pictures of a product from all sides. */
export interface ViewerSettings {
  mode: ViewerMode;
  /** Pixels; most modes take the room that there is. */
  width: number;
  height: number;
  /** "left-right" fills the width, "fit" shows the whole picture, anything else fills the height. */
  fitmode: string;
  opacity: number;
  /** Heights from which the product was photographed. */
  rows: number;
  /** Pictures of one turn. */
  columns: number;
  /** Name of a picture; %COL and %ROW stand for its numbers, %CCC% and %RRR% for them with three digits. */
  imagesPattern: string;
  imagesDirectory: string;
  /** Larger pictures of the same names, for what is enlarged. */
  fullSizeImagesDirectory: string;
  /** Numbers of the first column and row. */
  imagesNumbering: number;
  imagesNumberingUpDown: number;
  /** The pictures are numbered against the way in which the product turns. */
  opositeDirection: boolean;
  opositeDirectionUpDown: boolean;
  initialImage: number;
  /** Waits until the page has loaded; `loadFirstImage` lets the first picture come before. */
  loadOnPageLoad: boolean;
  loadFirstImage: boolean;
  /** Always, from that enlargement on, or never. */
  loadFullSizeImagesOnZoom: boolean | number;
  loadFullSizeImagesOnFullscreen: boolean;
  /** Ascending. */
  zoomMultipliers: readonly number[];
  /** Pixels that a finger moves for the next picture. */
  xAxisSensitivity: number;
  yAxisSensitivity: number;
  oneTurnOnStartUp: boolean;
  autoRotate: boolean;
  /** 1 is forward. */
  autoRotateDirection: number;
  /** Milliseconds a picture. */
  autoRotateSpeed: number;
  autoRotateStopOnMove: boolean;
  /** When a turning that "play" began ends: "loop" never, "oneloop", "firstimage", "lastimage", or at a column. */
  playBtnMode: string | number;
  /** What is enlarged can't be moved out of sight. */
  panInBounds: boolean;
  verticalAngles: { from: number; to: number };
  /** A hint that the product can be turned. */
  showTurnMeOn: boolean;
  hideOnMouseTurnMeOn: boolean;
  /** An animation in place of the ring with the percentage. */
  loaderShow: boolean;
  loaderColor: string;
  loaderClassname: string;
}

/** "lightbox" modes fill the dialog of `View360Lightbox`. */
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

/** The buttons of a viewer. */
export interface NavigationSettings {
  showButtons: boolean;
  /** Those that choose between turning and moving, each with a setting of its own, too. */
  showTool: boolean;
  showRotate: boolean;
  showMove: boolean;
  showPlay: boolean;
  showPause: boolean;
  showTurn: boolean;
  /** Milliseconds a picture while a button is held. */
  turnSpeed: number;
  showZoom: boolean;
  /** "Zoom out" never looks as if it did nothing. */
  zoomOutEnabled: boolean;
  /** What is enlarged is moved instead of turned. */
  autoPan: boolean;
  showFullscreen: boolean;
  showClose: boolean;
  /** The product can be turned and moved with a finger. */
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

import type { NavigationSettings } from './settings';
import type { View360 } from './view-360';

export interface ViewerButton {
  name: string;
  label: string;
  icon: string;
  isShown: (settings: NavigationSettings, viewer: View360) => boolean;
  press?: (viewer: View360) => void;
  /** The direction in which the product turns while the button is held: 1 forward, -1 backward. */
  turns?: number;
}

/** The viewer's buttons, in the order in which they are shown. */
export const BUTTONS: readonly ViewerButton[] = [
  {
    name: 'Rotate',
    label: 'rotate',
    icon: 'qv-icons-360-image',
    isShown: settings => settings.showTool && settings.showRotate,
    press: viewer => viewer.setMoveMode('ROTATE'),
  },
  {
    name: 'Hand',
    label: 'move',
    icon: 'ms-pan-tool',
    isShown: settings => settings.showTool && settings.showMove,
    press: viewer => viewer.setMoveMode('PAN'),
  },
  {
    name: 'Play',
    label: 'play',
    icon: 'ms-play-arrow',
    isShown: settings => settings.showPlay,
    press: viewer => viewer.startAutoRotate(),
  },
  {
    name: 'Pause',
    label: 'pause',
    icon: 'ms-pause',
    isShown: settings => settings.showPause,
    press: viewer => viewer.stopAutoRotate(),
  },
  { name: 'TurnLeft', label: 'turn left', icon: 'ms-rotate-left', isShown: settings => settings.showTurn, turns: -1 },
  { name: 'TurnRight', label: 'turn right', icon: 'ms-rotate-right', isShown: settings => settings.showTurn, turns: 1 },
  {
    name: 'ZoomIn',
    label: 'zoom in',
    icon: 'qv-icons-zoom-in',
    isShown: settings => settings.showZoom,
    press: viewer => viewer.zoomIn(),
  },
  {
    name: 'ZoomOut',
    label: 'zoom out',
    icon: 'ms-zoom-out',
    isShown: settings => settings.showZoom,
    press: viewer => viewer.zoomOut(),
  },
  {
    name: 'FullscreenEnter',
    label: 'fullscreen',
    icon: 'ms-fullscreen',
    isShown: (settings, viewer) => settings.showFullscreen && !viewer.isFullscreen,
    press: viewer => viewer.toggleFullscreen(),
  },
  {
    name: 'FullscreenExit',
    label: 'exit fullscreen',
    icon: 'ms-fullscreen-exit',
    isShown: (settings, viewer) => settings.showFullscreen && viewer.isFullscreen,
    press: viewer => viewer.toggleFullscreen(),
  },
];

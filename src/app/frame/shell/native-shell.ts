/**
 * What the phone app's native shell offers to the page. The shell also emits the events "deviceready", "backbutton",
 * "offline" and "resume" on the document, and "keyboardDidShow" on the window. Only the first three fields are always
 * there. The others mustn't be added later than "deviceready", for which the app waits for 3 seconds at most.
 */
export interface NativeShell {
  platform: 'android' | 'ios';
  osVersion: string;
  exitApp(): void;
  appVersion?: AppVersion;
  splashScreen?: { hide(): void };
  textZoom?: { usePreferredTextZoom(use: boolean): void };
  network?: Network;
  notification?: NativeNotification;
  keyboard?: Keyboard;
  inAppBrowser?: InAppBrowser;
  appRating?: AppRating;
  permissions?: PermissionDiagnostics;
  trackingTransparency?: TrackingTransparencyPlugin;
  push?: Push;
  barcodeScanner?: BarcodeScanner;
  maps?: NativeMaps;
  analytics?: NativeAnalytics;
  attribution?: Attribution;
  facebook?: FacebookLogin;
}

export interface AppVersion {
  getVersionNumber(): Promise<string>;
  /** Android only. */
  getUpdateInfo?(): Promise<{ updateAvailability?: number }>;
}

export interface Network {
  /** This is "none" if there is no connection. */
  readonly connectionType: string;
}

export interface NativeNotification {
  /** Resolves when the shopper taps the button. */
  alert(message: string, title: string, button: string): Promise<void>;
}

export interface Keyboard {
  readonly isVisible: boolean;
  show?(): void;
  close(): void;
}

export interface InAppBrowser {
  /** With "_system" as the target, opens the phone's own browser. */
  open(url: string, target?: string, features?: string): InAppWindow;
}

export interface InAppWindow {
  addEventListener(event: 'loadstop' | 'exit', listener: (event: { url?: string }) => void): void;
  /** Runs a script in the current page, and returns its result in a list. */
  executeScript(script: string): Promise<unknown[]>;
  close(): void;
}

export interface AppRating {
  promptForRating(options: {
    usesUntilPrompt: number;
    promptAgainForEachNewVersion: boolean;
    simpleMode: boolean;
    reviewType: { ios: 'AppStoreReview'; android: 'InAppBrowser' };
    storeAppURL: { ios?: string; android?: string };
  }): void;
}

export type PermissionKind = 'notifications' | 'location' | 'camera';

export interface PermissionDiagnostics {
  /** Returns "not_requested" until the shopper has decided. */
  getStatus(kind: PermissionKind): Promise<string>;
  /** Opens the page for this app in the phone's settings. */
  openSettings(): void;
}

export interface TrackingTransparencyPlugin {
  getState(): Promise<{ isLimited: boolean; isDetermined: boolean }>;
  /** Shows the system's prompt. Returns whether the shopper allows tracking. */
  request(): Promise<boolean>;
}

export interface Push {
  init(options: { android: { iconColor?: string }; ios: { sound: boolean } }): PushChannel;
}

export interface PushChannel {
  on(event: 'registration', listener: (data: { registrationId: string }) => void): void;
  on(event: 'notification', listener: (data: PushMessage) => void): void;
}

export interface PushMessage {
  additionalData?: { specialId?: number | string; foreground?: boolean; [name: string]: unknown };
}

export interface BarcodeScanner {
  /** Returns the scanned code. Rejects with "cancelled", "notHasPermission" or another text. */
  scan(options: { text_title: string; text_instructions: string; drawSight: boolean }): Promise<string>;
}

export interface MapPosition {
  lat: number;
  lng: number;
}

export interface NativeMaps {
  getMap(element: HTMLElement, options: NativeMapOptions): NativeMap;
  infoWindow(): NativeInfoWindow;
  geocode(query: { address?: string; position?: MapPosition }): Promise<NativeGeocode[]>;
}

export interface NativeMapOptions {
  controls?: { myLocationButton?: boolean; myLocation?: boolean };
  camera?: { target: MapPosition; zoom: number };
}

/** A map. `GOOGLE_MAP_MOBILE_EVENTS` contains the names of its events. */
export interface NativeMap {
  on(event: string, listener: (data: { target: MapPosition }) => void): void;
  addMarker(options: { position: MapPosition }): NativeMarker;
  moveCamera(options: { target: MapPosition }): void;
  remove(): void;
}

export interface NativeMarker {
  on(event: string, listener: () => void): void;
  setPosition(position: MapPosition): void;
}

export interface NativeInfoWindow {
  setContent(html: string): void;
  open(marker: NativeMarker): void;
}

export interface NativeGeocode {
  position: MapPosition;
  extra?: { lines?: string[] };
}

export interface NativeAnalytics {
  logEvent(name: string, parameters: Record<string, unknown>): Promise<void>;
  setUserId(id: string | null): Promise<void>;
  setEnabled(enabled: boolean): Promise<void>;
  getAppInstanceId(): Promise<string>;
}

export interface Attribution {
  start(options: { devKey: string; appId?: string; waitForATTUserAuthorization?: number }): Promise<void>;
}

export interface FacebookLogin {
  /** If the shopper cancels, rejects with an object whose `errorCode` is 4201. */
  login(permissions: string[]): Promise<FacebookSession>;
  api(path: '/me'): Promise<{ email?: string }>;
  getLoginStatus(fresh: boolean): Promise<FacebookSession>;
  logout(): Promise<void>;
}

export interface FacebookSession {
  status?: string;
  authResponse?: { accessToken: string };
}

declare global {
  /** The phone app's shell sets this before the page's script runs. It is undefined in a browser. */
  var nativeShell: NativeShell | undefined;
}

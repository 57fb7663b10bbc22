/**
 * What the phone app's shell offers to the page. It also sends the document the events "deviceready", "backbutton",
 * "offline" and "resume", and the window "keyboardDidShow". A shell may lack any facility but the first three fields.
 */
export interface NativeShell {
  platform: 'android' | 'ios';
  /** Of the operating system. */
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
  /** "none" without a connection. */
  readonly connectionType: string;
}

export interface NativeNotification {
  /** Settles when its button is pressed. */
  alert(message: string, title: string, button: string): Promise<void>;
}

export interface Keyboard {
  readonly isVisible: boolean;
  show?(): void;
  close(): void;
}

export interface InAppBrowser {
  /** "_system" opens the phone's own browser. */
  open(url: string, target?: string, features?: string): InAppWindow;
}

export interface InAppWindow {
  addEventListener(event: 'loadstop' | 'exit', listener: (event: { url?: string }) => void): void;
  /** Runs in the page shown; answers what it returns. */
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
  /** "not_requested" until the shopper has decided. */
  getStatus(kind: PermissionKind): Promise<string>;
  /** Opens the app's page of the phone's settings. */
  openSettings(): void;
}

export interface TrackingTransparencyPlugin {
  getState(): Promise<{ isLimited: boolean; isDetermined: boolean }>;
  /** Shows the system's prompt; answers whether the shopper allows it. */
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
  /** Answers the code; rejects with "cancelled", "notHasPermission" or another text. */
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

/** Its events are `GOOGLE_MAP_MOBILE_EVENTS`. */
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
  /** Rejects with the code 4201 when the shopper cancels. */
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
  /** Set before the page's script runs in the phone app; absent in a browser. */
  var nativeShell: NativeShell | undefined;
}

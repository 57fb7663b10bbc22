/** What the phone app's shell offers to the page; each facility may be missing. */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface NativeShell {}

declare global {
  /** Set by the phone app's shell before the page's script runs; absent in a browser. */
  var nativeShell: NativeShell | undefined;
}

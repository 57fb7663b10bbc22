import { Injectable } from '@angular/core';

/** What every screen shares with the frame around it. */
@Injectable({ providedIn: 'root' })
export class Root {
  /** The header's heading: cleared at every change of screen and set by the screen. */
  title = '';
  /** The suggestions of the search field cover the screen. */
  isSearchAutocompleteShown = false;
  /** The screen isn't scrolled. */
  isAtTop = true;
  /** The bars show while true. */
  header = true;
  footer = true;
  /** Answers whether the screen shows an arrow back of its own; then the header has none. */
  hasOwnBack?: () => boolean;
  /** The window has room for two columns, and the bar that is at the bottom of a phone stands below the header. */
  isWide = false;
  /** Paper shows all at once, also what is drawn only near the screen. */
  isPrinted = false;
  /** The opening chain has finished. */
  initDialogClosed = false;
  /** A screen wants the back button: while true, or for as long as the function doesn't answer false. */
  preventHistoryBack: boolean | (() => unknown) = false;
  /** Classes of the page's body. */
  bodyClass: { currentPage?: string; osType?: string; newNavBarHeader?: string } = {};
}

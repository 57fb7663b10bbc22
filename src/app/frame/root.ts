import { Injectable } from '@angular/core';

/** State that the screens share with the header, the bottom bar and other parts around them. */
@Injectable({ providedIn: 'root' })
export class Root {
  /** The screen's heading. It is cleared whenever another screen opens, and that screen may then set its own. */
  title = '';
  /** Whether the suggestions of the search field cover the screen. */
  isSearchAutocompleteShown = false;
  /** Whether the screen is scrolled to its top. */
  isAtTop = true;
  /** Screens set these to false to hide the header or the bottom bar. */
  header = true;
  footer = true;
  /** Returns whether the screen has its own "back" button. The header then has none. */
  hasOwnBack?: () => boolean;
  /** Whether the window has room for two columns. The bottom bar is then shown below the header instead. */
  isWide = false;
  /** Whether the page is being printed. Then lists also draw the rows that are far from the visible part. */
  isPrinted = false;
  /** Whether the dialogs that may open at the start of the app are done. */
  initDialogClosed = false;
  /**
   * Lets a screen handle "back" itself. If this is a function, it is called when "back" would leave the screen, and
   * returns false to let that happen. If it is true, the app ignores "back".
   */
  preventHistoryBack: boolean | (() => unknown) = false;
  /** CSS classes of the page's body. */
  bodyClass: { currentPage?: string; osType?: string; newNavBarHeader?: string } = {};
}

import { Injectable, Injector, inject } from '@angular/core';
import { StateService, TransitionService } from '@uirouter/angular';
import { MDesign } from '../dialogs/m-design';
import { QvDialogUrlManager } from '../dialogs/url-dialogs';
import { STATE_NAMES } from '../enums';
import { Events } from '../events';
import { Navigation } from '../navigation';
import { Root } from '../root';
import { NativeShellService } from '../shell/native-shell-service';
import { Address } from './address';

declare module '../events' {
  interface AppEvents {
    historyBack: void;
  }
}

/** The header's arrow, the phone's back button and the browser's. */
@Injectable({ providedIn: 'root' })
export class BackButton {
  private readonly address = inject(Address);
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);
  private readonly navigation = inject(Navigation);
  private readonly root = inject(Root);
  private readonly shell = inject(NativeShellService).shell;
  private readonly state = inject(StateService);

  /** Starts listening to the phone's button and to steps back in the browser. */
  follow(): void {
    document.addEventListener('backbutton', event => {
      event.preventDefault();
      const isSearching = this.tell();
      // Listeners may still want the press for their screen.
      setTimeout(() => this.leave(isSearching));
    });
    if (this.shell) return;
    this.injector
      .get(TransitionService)
      .onStart({}, step => !(this.address.isStepBack(step) && this.isTaken(step.dynamic())), { priority: 20 });
  }

  /** The header's arrow: a step back, or home from the page that opened the shop. */
  press(): void {
    const isSearching = this.tell();
    setTimeout(() => {
      if (isSearching || this.isTaken()) return;
      if (this.address.entry.position) this.address.back();
      else this.state.go(STATE_NAMES.HOME);
    });
  }

  /** Answers whether the search's suggestions were open, which close then. */
  private tell(): boolean {
    const { isSearchAutocompleteShown } = this.root;
    this.events.emit('historyBack');
    return isSearchAutocompleteShown;
  }

  /** The phone's button closes the dialog on top, else goes back, and leaves the app from its first screen. */
  private leave(isSearching: boolean): void {
    // The phone's scanner lies over the app, and closes by itself.
    if (this.root.preventHistoryBack === true) return;
    const design = this.injector.get(MDesign);
    const dialog = design.activeDialog;
    // One that the address names closes with the step back.
    const isInFront = !!dialog && !this.injector.get(QvDialogUrlManager).isOnTop;
    const { escapeToClose = true, clickOutsideToClose = true } = dialog?.options ?? {};
    if (isInFront && (escapeToClose || clickOutsideToClose)) return design.cancel();
    const isHome = this.state.is(STATE_NAMES.HOME) && !design.isCurrentUrlADialog;
    if (isHome || !this.address.entry.position) setTimeout(() => this.shell?.exitApp(), 1000);
    else if (!isInFront && !isSearching && !this.isTaken(!!dialog)) this.address.back();
  }

  /** The side menu, the search's suggestions or a screen that would be left may take the press for themselves. */
  private isTaken(staysOnScreen = false): boolean {
    const { isSearchAutocompleteShown, preventHistoryBack } = this.root;
    if (this.navigation.sideNavIsOpen) {
      this.navigation.sideNavIsOpen = false;
      return true;
    }
    if (isSearchAutocompleteShown) return true;
    if (typeof preventHistoryBack !== 'function') return preventHistoryBack;
    return !staysOnScreen && preventHistoryBack() !== false;
  }
}

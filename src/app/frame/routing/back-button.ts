import { Injectable, Injector, NgZone, inject } from '@angular/core';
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

/** Handles the header's arrow, the phone's back button and the browser's. */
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
  startListening(): void {
    const handleInTurn = () => {
      const isSearching = this.emitHistoryBack();
      // Lets the listeners of "historyBack" handle the button first.
      setTimeout(() => this.handlePhoneButton(isSearching));
    };
    document.addEventListener('backbutton', event => {
      event.preventDefault();
      // Shells often call their listeners outside Angular's zone. The side menu would then stay on the screen.
      this.injector.get(NgZone).run(handleInTurn);
    });
    if (this.shell) return;
    this.injector
      .get(TransitionService)
      .onStart({}, step => !(this.address.isStepBack(step) && this.tryToHandleBack(step.dynamic())), { priority: 20 });
  }

  /**
   * Goes back, unless the screen handles "back" itself. If the shop was opened at the current screen, opens the home
   * screen instead.
   */
  goBackOrHome(): void {
    const isSearching = this.emitHistoryBack();
    setTimeout(() => {
      if (isSearching || this.tryToHandleBack()) return;
      if (this.address.entry.position) this.address.back();
      else this.state.go(STATE_NAMES.HOME);
    });
  }

  /** Emits "historyBack", which closes the search suggestions. Returns whether these were open. */
  private emitHistoryBack(): boolean {
    const { isSearchAutocompleteShown } = this.root;
    this.events.emit('historyBack');
    return isSearchAutocompleteShown;
  }

  /**
   * Handles the phone's back button: closes the top dialog, or else goes back. Leaves the app from the home screen, or
   * if there is no previous screen.
   */
  private handlePhoneButton(isSearching: boolean): void {
    // This is true while the phone's scanner covers the app. The scanner handles the button itself.
    if (this.root.preventHistoryBack === true) return;
    // The explanation of a special isn't among the dialogs of `MDesign`.
    const closeButton = document.querySelector<HTMLElement>('[popover] .close');
    if (closeButton) return closeButton.click();
    const design = this.injector.get(MDesign);
    const dialog = design.activeDialog;
    // A dialog that is named in the URL closes when the app goes back.
    const isInFront = !!dialog && !this.injector.get(QvDialogUrlManager).isUrlDialogOnTop;
    const { escapeToClose = true, clickOutsideToClose = true } = dialog?.options ?? {};
    if (isInFront && (escapeToClose || clickOutsideToClose)) return design.cancel();
    const isHome = this.state.is(STATE_NAMES.HOME) && !design.isCurrentUrlADialog;
    if (isHome || !this.address.entry.position) setTimeout(() => this.shell?.exitApp(), 1000);
    else if (!isInFront && !isSearching && !this.tryToHandleBack(!!dialog)) this.address.back();
  }

  /**
   * Returns whether "back" must not leave the screen, because the side menu or the search suggestions are open, or
   * because the screen handles it. Closes the side menu.
   */
  private tryToHandleBack(staysOnScreen = false): boolean {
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

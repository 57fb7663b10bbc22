import { Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Events } from '../events';
import { Navigation } from '../header/navigation';
import { Root } from '../root';
import { Address } from './address';

declare module '../events' {
  interface AppEvents {
    historyBack: void;
  }
}

/** The header's arrow and the phone's back button. */
@Injectable({ providedIn: 'root' })
export class BackButton {
  private readonly address = inject(Address);
  private readonly events = inject(Events);
  private readonly navigation = inject(Navigation);
  private readonly root = inject(Root);
  private readonly state = inject(StateService);

  /**
   * Goes back a step; home from the page that opened the shop. An open side menu and the search's suggestions take the
   * press for themselves.
   */
  press(): void {
    const { isSearchAutocompleteShown } = this.root;
    this.events.emit('historyBack');
    if (isSearchAutocompleteShown) return;
    if (this.navigation.sideNavIsOpen) this.navigation.sideNavIsOpen = false;
    else if (this.address.entry.position) this.address.back();
    else this.state.go('app.home');
  }
}

import { NgZone } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { StateService } from '@uirouter/angular';
import { MDesign } from '../dialogs/m-design';
import { QvDialogUrlManager } from '../dialogs/url-dialogs';
import { Events } from '../events';
import { Navigation } from '../navigation';
import { Root } from '../root';
import { NativeShellService } from '../shell/native-shell-service';
import { Address } from './address';
import { BackButton } from './back-button';

interface Situation {
  root?: { isSearchAutocompleteShown?: boolean; preventHistoryBack?: boolean | (() => boolean | void) };
  sideNavIsOpen?: boolean;
  isHome?: boolean;
  isOnTop?: boolean;
  position?: number;
  does: 'back' | 'exit' | 'nothing';
}

let press: EventListener;

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(document, 'addEventListener').mockImplementation((_, listener) => void (press = listener as EventListener));
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it.each<[string, Situation]>([
  ['goes back if no dialog, menu or search suggestions are open', { does: 'back' }],
  [
    'only closes the search suggestions if they are open',
    { root: { isSearchAutocompleteShown: true }, does: 'nothing' },
  ],
  ['only closes the side menu if it is open', { sideNavIsOpen: true, does: 'nothing' }],
  [
    'doesn’t leave a screen that handles “back” itself',
    { root: { preventHistoryBack: () => undefined }, does: 'nothing' },
  ],
  ['goes back if the screen lets the app handle “back”', { root: { preventHistoryBack: () => false }, does: 'back' }],
  [
    'goes back to close a dialog that the URL has opened',
    { root: { preventHistoryBack: () => undefined }, isOnTop: true, does: 'back' },
  ],
  [
    'exits the app on the home screen, even if the side menu is open',
    { isHome: true, sideNavIsOpen: true, does: 'exit' },
  ],
  ['exits the app if there is no previous screen', { position: 0, does: 'exit' }],
  [
    'does nothing while the phone’s scanner is open',
    { isHome: true, root: { preventHistoryBack: true }, does: 'nothing' },
  ],
])(
  'the phone’s back button %s',
  async (_, { root = {}, sideNavIsOpen = false, isHome = false, isOnTop = false, position = 1, does }) => {
    const done: string[] = [];
    const provide = (token: unknown, useValue: object) => ({ provide: token, useValue });
    TestBed.configureTestingModule({
      providers: [
        provide(Address, { entry: { position }, back: () => done.push('back') }),
        provide(MDesign, { activeDialog: isOnTop ? {} : null, isCurrentUrlADialog: false }),
        provide(NativeShellService, { shell: { exitApp: () => done.push('exit') } }),
        provide(Navigation, { sideNavIsOpen }),
        provide(QvDialogUrlManager, { isUrlDialogOnTop: isOnTop }),
        provide(StateService, { is: () => isHome }),
      ],
    });
    const shown = Object.assign(TestBed.inject(Root), root);
    let isNoticed = false;
    TestBed.inject(Events).on('historyBack', () => {
      // The search suggestions close on this event, too.
      shown.isSearchAutocompleteShown = false;
      // Otherwise, Angular wouldn't draw the page anew.
      isNoticed = NgZone.isInAngularZone();
    });
    TestBed.inject(BackButton).startListening();
    press(new Event('backbutton'));
    await vi.advanceTimersByTimeAsync(1000);
    expect(isNoticed).toBe(true);
    expect(done).toEqual(does === 'nothing' ? [] : [does]);
  },
);

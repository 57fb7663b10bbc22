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

let press: EventListener;

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(document, 'addEventListener').mockImplementation((_, listener) => void (press = listener as EventListener));
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it.each([
  { when: 'on a usual screen', does: 'back' },
  { when: 'while the search suggestions are open', root: { isSearchAutocompleteShown: true }, does: 'nothing' },
  { when: 'while the side menu is open', sideNavIsOpen: true, does: 'nothing' },
  { when: 'on a screen that handles “back” itself', root: { preventHistoryBack: () => undefined }, does: 'nothing' },
  { when: 'on a screen that doesn’t need “back”', root: { preventHistoryBack: () => false }, does: 'back' },
  {
    when: 'while a dialog from the URL is open',
    root: { preventHistoryBack: () => undefined },
    isOnTop: true,
    does: 'back',
  },
  { when: 'on the home screen with the side menu', isHome: true, sideNavIsOpen: true, does: 'exit' },
  { when: 'on the first screen in the history', position: 0, does: 'exit' },
  { when: 'while the phone’s scanner is open', isHome: true, root: { preventHistoryBack: true }, does: 'nothing' },
])(
  'the phone’s back button goes back, exits the app or does nothing ($when: $does)',
  async ({ root = {}, sideNavIsOpen = false, isHome = false, isOnTop = false, position = 1, does }) => {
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
    // The search suggestions close on this event, too.
    TestBed.inject(Events).on('historyBack', () => (shown.isSearchAutocompleteShown = false));
    TestBed.inject(BackButton).startListening();
    press(new Event('backbutton'));
    await vi.advanceTimersByTimeAsync(1000);
    expect(done).toEqual(does === 'nothing' ? [] : [does]);
  },
);

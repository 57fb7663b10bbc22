import { TestBed } from '@angular/core/testing';
import { StateService, TransitionService } from '@uirouter/angular';
import { ChosenArea } from '../app/areas/chosen-area';
import { SAVE_LAST, Session } from '../app/account/session';
import { Api } from '../app/frame/api/api';
import { Config } from '../app/frame/config/config';
import { MDesign } from '../app/frame/dialogs/m-design';
import { Reload } from '../app/frame/reload';

/** Creates the `Session` of a guest on a new device, with mocks for the rest of the app. Turns on fake timers. */
export function createGuestSession() {
  vi.useFakeTimers();
  localStorage.clear();
  sessionStorage.clear();
  const [request, reload, go] = [vi.fn(), vi.fn(), vi.fn()];
  const state = { go, current: { name: 'app.home' } };
  const transitions = { onSuccess: vi.fn() };
  const [alert, dialog] = [vi.fn().mockResolvedValue(undefined), vi.fn().mockResolvedValue(undefined)];
  const config: { loginAsData: Record<string, unknown>; [field: string]: unknown } = {
    loginAsData: {},
    branch: { id: 1 },
    retailer: { settings: {} },
    waitForBranchId: () => Promise.resolve(1),
    waitForInit: () => Promise.resolve(true as const),
    setLocalStorageItem: vi.fn(),
  };
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request } },
      ...[ChosenArea, Config].map(provide => ({ provide, useValue: config })),
      { provide: MDesign, useValue: { alert, dialog } },
      { provide: Reload, useValue: { reload, reloadHereOrHome: reload } },
      { provide: SAVE_LAST, useValue: () => undefined },
      { provide: StateService, useValue: state },
      { provide: TransitionService, useValue: transitions },
    ],
  });
  const session = TestBed.inject(Session);
  const logIn = async (): Promise<void> => {
    request.mockResolvedValueOnce({ userId: 5, token: 't5', isPolicyApproved: true });
    await session.login('dana@shop.example', 'secret');
  };
  return { session, config, request, reload, alert, dialog, go, state, transitions, logIn };
}

import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { StateService, provideUIRouter } from '@uirouter/angular';
import { ORGANIZATIONS_ROLES, ORGANIZATION_TYPES } from '../account/enums';
import { LoginDialog, LoginOptions } from '../account/login-dialog';
import { Session } from '../account/session';
import { User } from '../account/user';
import { UserVerificationDialog } from '../account/user-verification/user-verification-dialog';
import { Cart } from '../cart/cart';
import { CART_LINE_TYPES } from '../cart/enums';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import { Destination } from '../frame/routing/destination';
import { Root } from '../frame/root';
import { Access } from './access';
import { PAGE_ACCESS } from '../frame/routing/page-access';

@Component({ template: '' })
class Screen {}

const { LOGGED_IN, NOT_LOGGED_IN, USER_VERIFIED, ORGANIZATION_ADMIN, NOT_ORGANIZATION_MEMBER } = PAGE_ACCESS;
const levels = { LOGGED_IN, NOT_LOGGED_IN, USER_VERIFIED, ORGANIZATION_ADMIN, NOT_ORGANIZATION_MEMBER };
const club = { isActive: true, clientConfig: { isRegisterToClubObligation: true } };
const inClub = { loyaltyClubCardId: 5 };
const inOffice = { organizationTypeId: ORGANIZATION_TYPES.OBLIGO };

interface Situation {
  login?: object;
  isVerified?: boolean;
  /** Whether the shopper's account is loaded from the beginning, and not only after a request. */
  hasSettings?: boolean;
  driver?: object;
  lines?: object;
  check?: () => Promise<string | void>;
}

/**
 * Starts an app with a home screen and one screen for each access level. `opened` lists the dialogs that were opened.
 */
function start({ login, isVerified = true, hasSettings = true, driver, lines = {}, check }: Situation) {
  const opened: string[] = [];
  const note =
    (name: string) =>
    async (...args: unknown[]) =>
      void opened.push([name, ...args.filter(Boolean)].join(' '));
  const goToLoginDialog = ({ retState, retStateParams }: LoginOptions) => note('login')(retState, retStateParams);
  const user = {
    settings: hasSettings ? { id: 1 } : {},
    isVerified: () => isVerified,
    getUserSettings: async () => Object.assign(user.settings, { id: 1 }),
  };
  const retailer = { settings: { isUserVerificationActive: true }, loyaltyClubDriver: driver };
  const states = Object.entries({ home: undefined, loyaltyClub: undefined, ...levels }).map(([name, stateAccess]) => ({
    name: `app.${name}`,
    url: `/${name}?list`,
    component: Screen,
    data: { stateAccess, ...(name === 'LOGGED_IN' && { validation: check }) },
  }));
  TestBed.configureTestingModule({
    providers: [
      provideUIRouter({ states: [{ name: 'app', abstract: true }, ...states] }),
      { provide: User, useValue: user },
      { provide: Session, useValue: { getUserLoginData: () => login } },
      { provide: Config, useValue: { retailer, waitForInit: async () => true } },
      { provide: Cart, useValue: { lines, total: {}, isSynced: true } },
      { provide: LoginDialog, useValue: { goToLoginDialog } },
      { provide: UserVerificationDialog, useValue: { show: note('verification') } },
    ],
  });
  TestBed.inject(Access);
  TestBed.inject(Root).initDialogClosed = true;
  return { opened, state: TestBed.inject(StateService) };
}

beforeEach(() => void vi.useFakeTimers({ shouldAdvanceTime: true }));
afterEach(() => void vi.useRealTimers());
const soon = () => vi.advanceTimersByTimeAsync(300);

it.each<[string, keyof typeof levels, Situation, string, string[]]>([
  [
    'that needs a login opens the login dialog for a guest',
    'LOGGED_IN',
    {},
    'home',
    ['login app.LOGGED_IN {"list":"7"}'],
  ],
  ['that needs a login opens for a logged-in shopper', 'LOGGED_IN', { login: {} }, 'LOGGED_IN', []],
  ['for guests leads a logged-in shopper to the home screen', 'NOT_LOGGED_IN', { login: {} }, 'home', []],
  [
    'that needs a verified phone number opens the dialog for verifying it',
    'USER_VERIFIED',
    { login: {}, isVerified: false },
    'home',
    ['verification'],
  ],
  [
    'that needs a verified phone number opens for a verified shopper',
    'USER_VERIFIED',
    { login: {} },
    'USER_VERIFIED',
    [],
  ],
  [
    'that needs a verified phone number opens once the shopper’s account is loaded',
    'USER_VERIFIED',
    { login: {}, hasSettings: false },
    'USER_VERIFIED',
    [],
  ],
  [
    'for club members leads other shoppers to the screen of the club',
    'USER_VERIFIED',
    { login: {}, driver: club },
    'loyaltyClub',
    [],
  ],
  [
    'for club members also opens for an organisation’s employee, who can’t join the club',
    'USER_VERIFIED',
    { login: inOffice, driver: club },
    'USER_VERIFIED',
    [],
  ],
  ['for club members opens for a member', 'USER_VERIFIED', { login: inClub, driver: club }, 'USER_VERIFIED', []],
  [
    'for club members opens if the membership is in the cart',
    'USER_VERIFIED',
    { login: {}, driver: club, lines: { 1: { type: CART_LINE_TYPES.REGISTER_LOYALTY } } },
    'USER_VERIFIED',
    [],
  ],
  [
    'for an organisation’s admin leads other employees to the home screen',
    'ORGANIZATION_ADMIN',
    { login: { organizationRoleId: ORGANIZATIONS_ROLES.USER } },
    'home',
    [],
  ],
  [
    'that is hidden from an organisation’s employees leads them to the home screen',
    'NOT_ORGANIZATION_MEMBER',
    { login: inOffice },
    'home',
    [],
  ],
])('a screen %s', async (_, level, situation, screen, expected) => {
  const { opened, state } = start(situation);
  await state.go('app.home');
  await state.go(`app.${level}`, { list: '7' }).catch(() => undefined);
  await soon();
  expect([state.current.name, opened]).toEqual([`app.${screen}`, expected]);
});

it('asks a guest to log in only after the dialogs at the start of the app', async () => {
  const { opened, state } = start({});
  TestBed.inject(Root).initDialogClosed = false;
  await state.go('app.LOGGED_IN');
  await soon();
  expect([state.current.name, opened]).toEqual(['app.home', []]);
  TestBed.inject(Events).emit('initDialog.closed');
  await soon();
  expect(opened).toEqual(['login app.LOGGED_IN {}']);
});

it('loads the shopper’s account first if the app starts on a screen for verified shoppers', async () => {
  const { state } = start({ login: {}, hasSettings: false });
  await state.go('app.USER_VERIFIED');
  expect(state.current.name).toBe('app.USER_VERIFIED');
});

it('opens the home screen if the current screen turns out to be unavailable', async () => {
  const answers: (() => void)[] = [];
  const { state } = start({
    login: {},
    check: () => new Promise(resolve => answers.push(() => resolve('app.home'))),
  });
  await state.go('app.LOGGED_IN');
  await soon();
  answers[0]();
  await soon();
  expect(state.current.name).toBe('app.home');
  await state.go('app.LOGGED_IN');
  await soon();
  await state.go('app.loyaltyClub');
  answers[1]();
  await soon();
  expect(state.current.name).toBe('app.loyaltyClub');
});

it('a screen that waits for the shopper’s account doesn’t open while a dialog is visible', async () => {
  const { state } = start({ login: {}, hasSettings: false });
  const [design, destination] = [TestBed.inject(MDesign), TestBed.inject(Destination)];
  await state.go('app.home');
  await state.go('app.USER_VERIFIED').catch(() => undefined);
  const notice = design.dialog({ load: async () => Screen });
  await soon();
  expect([state.current.name, destination.isAtOrGoingTo('app.USER_VERIFIED')]).toEqual(['app.home', true]);
  design.hide('read');
  expect(await notice).toBe('read');
  await vi.waitFor(() => expect(state.current.name).toBe('app.USER_VERIFIED'));
  expect(destination.wantedScreen).toBeUndefined();
});

it('a screen that waits for the shopper’s account doesn’t open if the shopper opens another screen', async () => {
  const { state } = start({ login: {}, hasSettings: false });
  await state.go('app.home');
  await state.go('app.USER_VERIFIED').catch(() => undefined);
  expect(state.current.name).toBe('app.home');
  await state.go('app.LOGGED_IN');
  await soon();
  expect(state.current.name).toBe('app.LOGGED_IN');
});

it.each([
  ['opens the login dialog', false, ['login app.LOGGED_IN {"list":"7"}']],
  ['opens no dialog if the app is about to reload', true, []],
])('a logout on a screen that needs a login %s', async (_what, isReloading, expected) => {
  const { opened, state } = start({ login: {} });
  await state.go('app.LOGGED_IN', { list: '7' });
  Object.assign(TestBed.inject(Session), { getUserLoginData: () => undefined, isReloading });
  TestBed.inject(Events).emit('logout');
  await soon();
  expect(opened).toEqual(expected);
});

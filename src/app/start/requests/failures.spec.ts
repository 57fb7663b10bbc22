import { TestBed } from '@angular/core/testing';
import { ChosenArea } from '../../areas/chosen-area';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { Reload } from '../../frame/reload';
import { Failures } from './failures';
import type { Failure, RequestError } from '../../frame/api/types';

function setUp() {
  const alerts: string[] = [];
  const design = {
    alert: vi.fn(async ({ content }: { content: string }) => void alerts.push(content)),
    confirm: vi.fn(async (_question: { content: string[] }) => true),
  };
  const resendActivationLink = vi.fn(async (_email: string) => undefined);
  const session = {
    expireLogin: vi.fn(),
    getUserLoginData: (): object | undefined => undefined,
    isReloading: false,
    setUserLoginData: vi.fn(),
  };
  const reload = { clearAllStorage: vi.fn() };
  const settings = { userEmailVerificationExpirationMinutes: '30' };
  TestBed.resetTestingModule().configureTestingModule({
    providers: [
      { provide: MDesign, useValue: design },
      { provide: Session, useValue: session },
      { provide: Reload, useValue: reload },
      { provide: User, useValue: { resendActivationLink } },
      ...[ChosenArea, Config].map(provide => ({ provide, useValue: { language: { id: 2 }, retailer: { settings } } })),
    ],
  });
  TestBed.inject(Failures);
  const events = TestBed.inject(Events);
  const fail = async (data: Failure | null, more: Partial<RequestError> = {}) => {
    const failure = { data, status: 400, apiOptions: {}, httpOptions: { url: '/x' }, ...more } as RequestError;
    events.emit('qvApi.error', failure);
    events.emit('qvApi.response', failure);
    await new Promise(resolve => setTimeout(resolve));
    return alerts.splice(0);
  };
  return { fail, design, session, reload, resendActivationLink };
}

const code = (text: string) =>
  `An error occurred (error ${text}). Please try again in a few minutes. If the problem recurs, contact customer service`;

it.each<[string, Failure | null, string[], Partial<RequestError>?]>([
  ['a general text with an error code if the response is empty', null, [code('ST282')]],
  ['the back end’s message as plain text, not as HTML', { error: '<b>{{1+1}}</b>' }, ['<b>{{1+1}}</b>']],
  [
    'the error code instead of a message that isn’t meant for shoppers',
    { errorCode: 'AB1', error: 'internal' },
    [code('AB1')],
  ],
  [
    'the error code and the message if the message is meant for shoppers',
    { errorCode: 'A', error: "Sold $' out", informative: true },
    [code('A').replace('occurred', () => "occurred - Sold $' out")],
  ],
  [
    'one line for each field that the back end has refused',
    { errors: { a: { msg: 'Too short' }, b: [{ property: 'zip', messages: ['x', 'y'] }, 1], c: null } },
    ['Too short\nzip - x, y\n1\nc - null'],
  ],
  [
    'the names of products that are no longer available',
    { error: 'Gone', missingProducts: [{ names: { 1: { short: 'תה' }, 2: { short: 'Tea' } } }, { title: 'Rye' }] },
    ['Gone', "Some products in your cart aren't available: Tea, Rye"],
  ],
  ['only one alert if the list of unavailable products is empty', { error: 'Gone', missingProducts: [] }, ['Gone']],
  ['no alert for an unknown branch', { error: 'Branch not found' }, []],
  ['no alert if the order was already placed', { error: 'Already checked out' }, [], { status: 409 }],
  ['no alert if the caller hides errors', { error: 'x' }, [], { apiOptions: { hideError: true } }],
  [
    'no alert for an outage if the screen reports outages itself',
    null,
    [],
    { status: 503, apiOptions: { ownLoading: true } },
  ],
  [
    'an alert for a refusal by the back end even if the screen reports outages itself',
    { error: 'x' },
    ['x'],
    { apiOptions: { ownLoading: true } },
  ],
  [
    'no alert for a status that the caller expects',
    { error: 'x' },
    [],
    { status: 409, apiOptions: { expectedStatus: 409 } },
  ],
  ['no alert for a refused one-time code', { error: 'x' }, [], { httpOptions: { url: '/retailers/1/sessions/token' } }],
])('a failed request shows %s', async (_, data, texts, more) => {
  expect(await setUp().fail(data, more)).toEqual(texts);
});

it('shows no alert if the login from a link fails', async () => {
  const { fail } = setUp();
  TestBed.inject(Session).isSSOLoginInProgress = true;
  expect(await fail({ error: 'x' })).toEqual([]);
  expect(await fail({ error: 'x' })).toEqual(['x']);
});

it('offers to send the activation link again if the account isn’t activated', async () => {
  const { fail, design, session, resendActivationLink } = setUp();
  Object.assign(session, { emailForReActivation: 'a@b.example' });
  const said = await fail({ code: 'registrationAccountNotActivated' });
  expect(design.confirm.mock.calls[0][0].content.at(-1)).toBe('The link is valid for 30 minutes.');
  expect(resendActivationLink).toHaveBeenCalledExactlyOnceWith('a@b.example');
  expect(said).toEqual([expect.stringContaining('valid for 30 minutes')]);
});

it.each<[string, RequestError['login'], Failure | null, string]>([
  ['logs the shopper out if their login has expired', 'held', null, 'empties the device'],
  ['logs the shopper out if their token is inactive', 'held', { error: 'Token not active' }, 'empties the device'],
  [
    'ends the login and shows an alert if a password was wrong',
    'held',
    { error: 'Wrong password' },
    'ends the login, alerts',
  ],
  ['only causes an alert if the shopper is a guest', undefined, null, 'alerts'],
  ['does nothing if the shopper has logged out meanwhile', 'ended', null, ''],
  ['shows no error message if the shopper has logged out meanwhile', 'ended', { error: 'Wrong password' }, ''],
])('a response with status 401 %s', async (_, login, data, does) => {
  const { fail, reload, session } = setUp();
  const alerts = await fail(data, { status: 401, login });
  const done = [
    reload.clearAllStorage.mock.calls.length && session.isReloading && 'empties the device',
    session.setUserLoginData.mock.calls.length && 'ends the login',
    alerts.length && 'alerts',
  ];
  expect(done.filter(Boolean).join(', ')).toBe(does);
});

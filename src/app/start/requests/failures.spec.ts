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
  ['the back end’s text as plain text', { error: '<b>{{1+1}}</b>' }, ['<b>{{1+1}}</b>']],
  ['the back end’s code instead of an internal text', { errorCode: 'AB1', error: 'internal' }, [code('AB1')]],
  [
    'the back end’s code and text if the text is for the shopper',
    { errorCode: 'A', error: "Sold $' out", informative: true },
    [code('A').replace('occurred', () => "occurred - Sold $' out")],
  ],
  [
    'one line for each refused field',
    { errors: { a: { msg: 'Too short' }, b: [{ property: 'zip', messages: ['x', 'y'] }, 1], c: null } },
    ['Too short\nzip - x, y\n1\nc - null'],
  ],
  [
    'the names of missing products in a second alert',
    { error: 'Gone', missingProducts: [{ names: { 1: { short: 'תה' }, 2: { short: 'Tea' } } }, { title: 'Rye' }] },
    ['Gone', "Some products in your cart aren't available: Tea, Rye"],
  ],
  ['only one alert if the list of missing products is empty', { error: 'Gone', missingProducts: [] }, ['Gone']],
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
    'an alert for a refusal even if the screen reports outages itself',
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

it('shows no alert for the first failure during a single sign-on', async () => {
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

it.each([
  { why: 'an expired login', login: 'held', data: null, does: 'empties the device' },
  { why: 'an inactive token', login: 'held', data: { error: 'Token not active' }, does: 'empties the device' },
  { why: 'a refused password', login: 'held', data: { error: 'Wrong password' }, does: 'ends the login, alerts' },
  { why: 'a guest', data: null, does: 'alerts' },
  { why: 'a logged-out shopper', login: 'ended', data: null, does: '' },
  { why: 'a logged-out shopper, with a text', login: 'ended', data: { error: 'Wrong password' }, does: '' },
] as const)('a 401 response for $why has only these effects: $does', async ({ data, does, ...more }) => {
  const { fail, reload, session } = setUp();
  const alerts = await fail(data, { status: 401, ...more });
  const done = [
    reload.clearAllStorage.mock.calls.length && session.isReloading && 'empties the device',
    session.setUserLoginData.mock.calls.length && 'ends the login',
    alerts.length && 'alerts',
  ];
  expect(done.filter(Boolean).join(', ')).toBe(does);
});

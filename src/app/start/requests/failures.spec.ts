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
    expire: vi.fn(),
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
  ['an empty body', null, [code('ST282')]],
  ['a text of the back end', { error: '<b>{{1+1}}</b>' }, ['<b>{{1+1}}</b>']],
  ['a code', { errorCode: 'AB1', error: 'internal' }, [code('AB1')]],
  [
    'a code with a text for the shopper',
    { errorCode: 'A', error: "Sold $' out", informative: true },
    [code('A').replace('occurred', () => "occurred - Sold $' out")],
  ],
  [
    'refused fields',
    { errors: { a: { msg: 'Too short' }, b: [{ property: 'zip', messages: ['x', 'y'] }, 1], c: null } },
    ['Too short\nzip - x, y\n1\nc - null'],
  ],
  [
    'missing products',
    { error: 'Gone', missingProducts: [{ names: { 1: { short: 'תה' }, 2: { short: 'Tea' } } }, { title: 'Rye' }] },
    ['Gone', "Some products in your cart aren't available: Tea, Rye"],
  ],
  ['no missing product', { error: 'Gone', missingProducts: [] }, ['Gone']],
  ['an unknown branch', { error: 'Branch not found' }, []],
  ['an order that stands already', { error: 'Already checked out' }, [], { status: 409 }],
  ['a caller who tells himself', { error: 'x' }, [], { apiOptions: { hideError: true } }],
  ['an outage on a screen that says so', null, [], { status: 503, apiOptions: { ownLoading: true } }],
  ['a refusal on such a screen', { error: 'x' }, ['x'], { apiOptions: { ownLoading: true } }],
  ['a status that the caller expects', { error: 'x' }, [], { status: 409, apiOptions: { expectedStatus: 409 } }],
  ['a refused one-time code', { error: 'x' }, [], { httpOptions: { url: '/retailers/1/sessions/token' } }],
])('tells of %s', async (_, data, texts, more) => {
  expect(await setUp().fail(data, more)).toEqual(texts);
});

it('lets one failure of a single sign-on pass', async () => {
  const { fail } = setUp();
  TestBed.inject(Session).isSSOLoginInProgress = true;
  expect(await fail({ error: 'x' })).toEqual([]);
  expect(await fail({ error: 'x' })).toEqual(['x']);
});

it('offers to send the activation link again', async () => {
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
  { why: 'who has left', login: 'ended', data: null, does: '' },
  { why: 'who has left, with a text', login: 'ended', data: { error: 'Wrong password' }, does: '' },
] as const)('401 for $why: $does', async ({ data, does, ...more }) => {
  const { fail, reload, session } = setUp();
  const alerts = await fail(data, { status: 401, ...more });
  const done = [
    reload.clearAllStorage.mock.calls.length && session.isReloading && 'empties the device',
    session.setUserLoginData.mock.calls.length && 'ends the login',
    alerts.length && 'alerts',
  ];
  expect(done.filter(Boolean).join(', ')).toBe(does);
});

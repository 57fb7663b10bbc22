/*
 * Tests the Facebook login against a mocked native plugin and a mocked back end. create() wires
 * both up, with the plugin's statuses, the shop's answer and the plugin's login as parameters. The
 * outcomes are told apart by the rejection and the alert: a real failure rejects with a value and
 * shows one alert, while a cancelled or overtaken login rejects with undefined and stays silent.
 */
import { TestBed } from '@angular/core/testing';
import { Api } from '../frame/api/api';
import { MDesign } from '../frame/dialogs/m-design';
import { NativeShellService } from '../frame/shell/native-shell-service';
import { Facebook } from './facebook';
import { Session } from './session';

const granted = { authResponse: { accessToken: 'granted' } };
const connected = { ...granted, status: 'connected' };

/**
 * `statuses` are used up one by one, one for each status request; `session` answers the request to
 * the shop, and `login` is the plugin's own login.
 */
function create(
  statuses: object[],
  session: () => Promise<unknown>,
  login: () => Promise<unknown> = async () => granted,
) {
  // The real method is borrowed and runs on the mock, which is why the mock has a `loginCount`.
  const { beginLogin } = Session.prototype;
  const calls = { alert: vi.fn(), setUserLoginData: vi.fn(), request: vi.fn(session), beginLogin, loginCount: 0 };
  const api = async () => ({ email: 'dana@greenbasket.example' });
  const plugin = { login, api, getLoginStatus: async () => statuses.shift() };
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: calls },
      { provide: MDesign, useValue: calls },
      { provide: Session, useValue: calls },
      { provide: NativeShellService, useValue: { shell: { facebook: plugin } } },
    ],
  });
  // The spread copies `loginCount`, so calling beginLogin() on the returned object wouldn't touch
  // the session that Facebook uses. Tests must get that one from TestBed.
  return { ...calls, facebook: TestBed.inject(Facebook) };
}

describe('logging in with Facebook', () => {
  it('tries again if Facebook doesn’t report “connected” at first', async () => {
    const { facebook, request, setUserLoginData, alert } = create([{ status: 'unknown' }, connected], async () => ({
      userId: 5,
      token: 't',
    }));
    await facebook.login();
    expect(request).toHaveBeenCalledTimes(1);
    // The login data is merged from two sources: the id and token come from the shop, the e-mail
    // address from Facebook.
    expect(setUserLoginData.mock.calls[0]).toMatchObject([
      { uid: 5, email: 'dana@greenbasket.example', token: 't' },
      true,
    ]);
    expect(alert).not.toHaveBeenCalled();
  });

  // In the last row, the fourth status would be “connected”. The expected text therefore also
  // proves that the login gives up after the third.
  it.each([
    [
      'the shop’s back end refuses the login',
      [connected],
      { response: { error: 'No such account' } },
      'Facebook login failed - No such account',
    ],
    ['the shop’s back end can’t be reached', [connected], { response: null }, 'Facebook login failed'],
    [
      'Facebook doesn’t report “connected” after three tries',
      [{}, {}, {}, connected],
      {},
      'Facebook login failed - Not connected',
    ],
  ])('shows an alert if %s', async (_case, statuses, failure, text) => {
    const { facebook, alert, setUserLoginData } = create(statuses, () => Promise.reject(failure));
    await expect(facebook.login()).rejects.toBeTruthy();
    expect(alert.mock.calls).toEqual([[text]]);
    expect(setUserLoginData).not.toHaveBeenCalled();
  });

  it.each([
    ['the shopper cancels the login', '4201', false],
    ['the login fails after somebody else has begun to log in', '4202', true],
  ])('shows no alert if %s', async (_case, errorCode, hasOtherBegun) => {
    // Beginning the other login in here makes it happen while facebook.login() is still waiting
    // for the plugin. The second row has a different error code from the cancelled login, so its
    // silence must come from the other login.
    const fail = () => {
      if (hasOtherBegun) TestBed.inject(Session).beginLogin();
      return Promise.reject({ errorCode });
    };
    const { facebook, alert } = create([], async () => null, fail);
    await expect(facebook.login()).rejects.toBeUndefined();
    expect(alert).not.toHaveBeenCalled();
  });

  // Both services answer successfully here, and only the moment of the other login differs.
  // Neither an alert nor login data may follow, or the first shopper's login would disturb the
  // second one's.
  it.each(['Facebook', 'the shop'])(
    'has no effect if somebody else begins to log in before %s responds',
    async late => {
      const answerOf = (name: string, answer: object) => async () => {
        if (name === late) TestBed.inject(Session).beginLogin();
        return answer;
      };
      const session = answerOf('the shop', { userId: 5, token: 't' });
      const { facebook, alert, setUserLoginData } = create([connected], session, answerOf('Facebook', granted));
      await expect(facebook.login()).rejects.toBeUndefined();
      expect([...alert.mock.calls, ...setUserLoginData.mock.calls]).toEqual([]);
    },
  );
});

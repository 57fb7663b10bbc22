import { TestBed } from '@angular/core/testing';
import { User } from '../../account/user';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import type { LoyaltyFrameData } from '../loyalty-iframe-dialog';
import { LoyaltyIFrameCtrl } from './loyalty-iframe';

const page = 'https://club.example/join';
const data = { retailerId: 1, firstName: 'Dana' } as LoyaltyFrameData;

function start(foreignId?: string) {
  const cancel = vi.fn();
  const getUserSettings = vi.fn(async () => ({ foreignId }));
  TestBed.configureTestingModule({
    providers: [
      { provide: OpenDialog, useValue: { cancel } },
      { provide: User, useValue: { getUserSettings } },
    ],
  });
  const fixture = TestBed.createComponent(LoyaltyIFrameCtrl);
  fixture.componentRef.setInput('url', page);
  fixture.componentRef.setInput('data', data);
  fixture.detectChanges();
  const frame: HTMLIFrameElement = fixture.nativeElement.querySelector('#loyalty_iframe');
  const postMessage = vi.fn();
  Object.defineProperty(frame, 'contentWindow', { value: { postMessage } });
  const say = async (said: unknown, origin = 'https://club.example') => {
    window.dispatchEvent(new MessageEvent('message', { data: said, origin }));
    await new Promise(resolve => setTimeout(resolve));
  };
  return { fixture, cancel, getUserSettings, postMessage, say };
}

it('sends the shopper’s data to the page of the loyalty club, but not to other websites', async () => {
  const { postMessage, say, cancel } = start('77');
  await say('ready', 'https://elsewhere.example');
  await say({ isSuccess: true }, 'https://elsewhere.example');
  expect([postMessage.mock.calls, cancel.mock.calls]).toEqual([[], []]);
  await say('ready');
  expect(postMessage.mock.calls).toEqual([[data, 'https://club.example']]);
});

it('the dialog for joining a loyalty club closes only when the shopper has become a member', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  const { fixture, say, cancel, getUserSettings } = start();
  await say({ isSuccess: true });
  expect([cancel.mock.calls, warn.mock.calls]).toEqual([[], [['NO FOREIGN ID']]]);
  getUserSettings.mockResolvedValue({ foreignId: '77' });
  await say({ isSuccess: true });
  expect(cancel.mock.calls).toEqual([[]]);
  fixture.destroy();
  await say({ isSuccess: true });
  expect(cancel).toHaveBeenCalledTimes(1);
});

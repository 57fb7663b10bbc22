import { ErrorHandler } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { OrganizationCheck } from '../account/organization-check';
import { TrackingTransparency } from '../analytics/tracking-transparency';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { Root } from '../frame/root';
import { NativeShellService } from '../frame/shell/native-shell-service';
import { AreaPrompts } from './area-prompts';
import { ForceUpdate } from './force-update';
import { OpeningChain } from './opening-chain';
import { SiteStatus } from './site-status';

const ALL = ['area', 'consent', 'status', 'organisation'];

interface Situation {
  retailer?: object | null;
  shell?: object;
  failing?: string;
  goesOn?: boolean;
  mustUpdate?: boolean;
  isClosed?: boolean;
  /** The steps that are expected, in their order. */
  steps: string[];
}

it.each<[string, Situation]>([
  ['all steps succeed', { steps: ALL }],
  ['the shop’s settings are missing', { retailer: null, steps: [] }],
  ['the area dialog fails', { failing: 'area', steps: ALL }],
  ['the check of the shop’s status fails', { failing: 'status', steps: ['area', 'consent', 'status'] }],
  ['the shopper declines to log in', { goesOn: false, steps: ['area', 'consent', 'status'] }],
  ['the check of the organisation fails', { failing: 'organisation', steps: ALL }],
  ['the app runs on a phone', { shell: {}, steps: ['consent', 'area', 'status', 'organisation'] }],
  ['the phone app must be updated', { shell: {}, mustUpdate: true, steps: ['consent', 'status', 'organisation'] }],
  ['the shop is closed', { isClosed: true, steps: ['consent', 'status', 'organisation'] }],
])('emits “initDialog.closed” once after the dialogs at the start of the app (%s)', async (_, given) => {
  const { retailer = {}, shell, failing, goesOn = true, mustUpdate = false, isClosed = false, steps } = given;
  const done: string[] = [];
  const step =
    <T>(name: string, answer: T) =>
    async () => {
      done.push(name);
      await new Promise(resolve => setTimeout(resolve));
      if (name === failing) throw undefined;
      return answer;
    };
  const provide = (token: unknown, useValue: object) => ({ provide: token, useValue });
  TestBed.configureTestingModule({
    providers: [
      provide(Config, { retailer, isClosed, waitForInit: async () => true }),
      provide(NativeShellService, { shell }),
      provide(ErrorHandler, { handleError: () => undefined }),
      provide(ForceUpdate, { checkAndShow: async () => mustUpdate }),
      provide(AreaPrompts, { askWithFirstProductIfWanted: () => undefined, askAtStart: step('area', undefined) }),
      provide(TrackingTransparency, { requestTrackingPermission: step('consent', undefined) }),
      provide(SiteStatus, { enforceAndShowNotices: step('status', goesOn) }),
      provide(OrganizationCheck, { greetOrLogOutShopper: step('organisation', undefined) }),
    ],
  });
  const closed = vi.fn();
  TestBed.inject(Events).on('initDialog.closed', closed);
  await TestBed.inject(OpeningChain).showOpeningDialogs();
  expect(done).toEqual(steps);
  expect(closed).toHaveBeenCalledTimes(1);
  expect(TestBed.inject(Root).initDialogClosed).toBe(true);
});

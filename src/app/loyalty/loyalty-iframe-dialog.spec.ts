import { TestBed } from '@angular/core/testing';
import { Session } from '../account/session';
import type { UserSettings } from '../account/types';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDialogUrlManager } from '../frame/dialogs/url-dialogs';
import { LoyaltyIFrameDialog } from './loyalty-iframe-dialog';

it.each<[string, UserSettings, boolean, string?]>([
  ['opens if the shopper isn’t a member yet', { id: 5 }, true],
  ['doesn’t open for a member', { id: 5, foreignId: '77' }, false],
  // The shopper may already be a member, and couldn't close the page, because it only closes after joining.
  ['doesn’t open if the account couldn’t be loaded', {}, false],
  ['doesn’t open if the retailer hasn’t entered its URL', { id: 5 }, false, ''],
])('the page for joining the loyalty club %s', async (_, settings, isDue, url = '/club') => {
  const dialog = vi.fn().mockRejectedValue(undefined);
  const retailer = {
    settings: { isExternalLoyaltyClubRegistrationEnabled: true, externalLoyaltyClubRegistrationUrl: url },
  };
  TestBed.configureTestingModule({
    providers: [
      { provide: Config, useValue: { retailer } },
      { provide: MDesign, useValue: { dialog } },
      { provide: QvDialogUrlManager, useValue: { backClose: async () => undefined } },
      { provide: Session, useValue: { getUserLoginData: () => undefined } },
    ],
  });
  expect(await TestBed.inject(LoyaltyIFrameDialog).showIfMustJoin(settings)).toBe(isDue);
  expect(dialog).toHaveBeenCalledTimes(+isDue);
});

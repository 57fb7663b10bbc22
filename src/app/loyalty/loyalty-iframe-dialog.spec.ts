import { TestBed } from '@angular/core/testing';
import { Session } from '../account/session';
import type { UserSettings } from '../account/types';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDialogUrlManager } from '../frame/dialogs/url-dialogs';
import { LoyaltyIFrameDialog } from './loyalty-iframe-dialog';

it.each<[string, UserSettings, boolean]>([
  ['whom the provider doesn’t know', { id: 5 }, true],
  ['who is a member', { id: 5, foreignId: '77' }, false],
  // They may already be a member, and the page only closes after joining.
  ['whose record couldn’t be read', {}, false],
])('a shopper %s has to join on the provider’s page', async (_, settings, isDue) => {
  const dialog = vi.fn().mockRejectedValue(undefined);
  const retailer = { settings: { isExternalLoyaltyClubRegistrationEnabled: true } };
  TestBed.configureTestingModule({
    providers: [
      { provide: Config, useValue: { retailer } },
      { provide: MDesign, useValue: { dialog } },
      { provide: QvDialogUrlManager, useValue: { backClose: async () => undefined } },
      { provide: Session, useValue: { getUserLoginData: () => undefined } },
    ],
  });
  expect(await TestBed.inject(LoyaltyIFrameDialog).joinIfDue(settings)).toBe(isDue);
  expect(dialog).toHaveBeenCalledTimes(+isDue);
});

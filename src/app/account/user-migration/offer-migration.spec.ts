import { TestBed } from '@angular/core/testing';
import { Config } from '../../frame/config/config';
import type { RetailerSettings } from '../../frame/config/types';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialogUrlManager } from '../../frame/dialogs/url-dialogs';
import { offerMigration } from './offer-migration';
import { Session } from '../session';
import { UserMigrationDialog } from './user-migration-dialog';

const MINUTE = 60_000;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  localStorage.clear();
  delete qv.mobileData.retailer;
});

it('stops offering to move an account from the retailer’s old shop after two refusals', async () => {
  TestBed.configureTestingModule({
    providers: [
      { provide: MDesign, useValue: { dialog: async () => undefined } },
      { provide: QvDialogUrlManager, useValue: {} },
    ],
  });
  for (const email of [undefined, undefined, 'dana@mail.example'])
    await TestBed.inject(UserMigrationDialog).show(email);
  expect(localStorage.getItem('migration')).toBe('{"hide":true}');
});

it.each<
  [string, { record?: { hide?: boolean; initialTime: number }; login?: object; isActive?: string; offered: boolean }]
>([
  ['opens on the first visit', { offered: true }],
  ['is hidden a minute after it was closed', { record: { initialTime: -MINUTE }, offered: false }],
  ['opens six minutes after it was closed', { record: { initialTime: -6 * MINUTE }, offered: true }],
  ['is hidden after it was closed twice', { record: { hide: true, initialTime: -6 * MINUTE }, offered: false }],
  ['is hidden from logged-in shoppers', { login: {}, offered: false }],
  ['is hidden if there was no old shop', { isActive: 'false', offered: false }],
])('the offer to move an account from the old shop %s', async (_, { record, login, isActive = 'true', offered }) => {
  qv.mobileData.retailer = { settings: { isUserMigrationEnabled: isActive } } as unknown as RetailerSettings;
  if (record) {
    const initialTime = record.initialTime && Date.now() + record.initialTime;
    localStorage.setItem('migration', JSON.stringify({ ...record, initialTime }));
  }
  const goToUserMigrationDialog = vi.fn().mockResolvedValue(undefined);
  TestBed.configureTestingModule({
    providers: [
      { provide: Config, useValue: { waitForInit: async () => true } },
      { provide: UserMigrationDialog, useValue: { goToUserMigrationDialog } },
      { provide: Session, useValue: { getUserLoginData: () => login } },
    ],
  });
  await TestBed.runInInjectionContext(offerMigration);
  await vi.advanceTimersByTimeAsync(500);
  expect(goToUserMigrationDialog).toHaveBeenCalledTimes(+offered);
});

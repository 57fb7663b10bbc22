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

it('after the offer to take over a former account was closed twice, it stays hidden', async () => {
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

it.each([
  { when: 'first visit', offered: true },
  { when: 'offer closed a minute ago: no offer yet', record: { initialTime: -MINUTE }, offered: false },
  { when: 'offer closed six minutes ago', record: { initialTime: -6 * MINUTE }, offered: true },
  { when: 'offer closed twice: no further one', record: { hide: true, initialTime: -6 * MINUTE }, offered: false },
  { when: 'already logged in: no offer', login: {}, offered: false },
  { when: 'retailer without a former shop: no offer', isActive: 'false', offered: false },
])('offers to take over a former shop’s account ($when)', async ({ record, login, isActive = 'true', offered }) => {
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

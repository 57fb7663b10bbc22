import { TestBed } from '@angular/core/testing';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import type { UserSettings } from '../types';
import { User } from '../user';
import { UserVerificationCtrl } from './user-verification';

const ahead = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString();
const phones = [
  { typeVal: 1, phoneNumber: '031' },
  { typeVal: 4, phoneNumber: '0504' },
] as UserSettings['phones'];

it.each([
  ['a shopper without a code', { verificationStatusId: 1, phones }, 'phone 0504'],
  ['a code that waits', { verificationStatusId: 2, verificationCodeExpiration: ahead(5), phones }, 'code'],
  ['a code that has expired', { verificationStatusId: 2, verificationCodeExpiration: ahead(-5) }, 'phone '],
  ['a verified shopper', { verificationStatusId: 3 }, 'done'],
])('opens for %s', async (_, record, shown) => {
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: {} },
      { provide: Config, useValue: {} },
      { provide: MDesign, useValue: {} },
      { provide: User, useValue: { getUserSettings: async () => record } },
    ],
  });
  TestBed.overrideComponent(UserVerificationCtrl, {
    set: { template: `{{ isVerified ? 'done' : codeSent ? 'code' : 'phone ' + phoneNumber }}` },
  });
  const fixture = TestBed.createComponent(UserVerificationCtrl);
  fixture.autoDetectChanges();
  await fixture.whenStable();
  expect(fixture.nativeElement.textContent).toBe(shown);
});

import { TestBed } from '@angular/core/testing';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import type { UserSettings } from '../types';
import { User } from '../user';
import { UserVerificationCtrl } from './user-verification';

const ahead = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString();
const phones = [
  { typeVal: 1, phoneNumber: '031' },
  { typeVal: 4, phoneNumber: '0504' },
] as UserSettings['phones'];

async function open(record: object, template: string, request?: () => Promise<unknown>) {
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request } },
      { provide: Config, useValue: {} },
      { provide: OpenDialog, useValue: {} },
      { provide: User, useValue: { getUserSettings: async () => record } },
    ],
  });
  TestBed.overrideComponent(UserVerificationCtrl, { set: { template } });
  const fixture = TestBed.createComponent(UserVerificationCtrl);
  fixture.autoDetectChanges();
  await fixture.whenStable();
  return fixture;
}

it.each([
  ['first asks for the phone number', { verificationStatusId: 1, phones }, 'phone 0504'],
  [
    'asks for the code if one was sent',
    { verificationStatusId: 2, verificationCodeExpiration: ahead(5), phones },
    'code',
  ],
  [
    'asks for the phone number again if the code has expired',
    { verificationStatusId: 2, verificationCodeExpiration: ahead(-5) },
    'phone ',
  ],
  ['shows no form if the phone number is already verified', { verificationStatusId: 3 }, 'done'],
])('the dialog that verifies a phone number %s', async (_, record, shown) => {
  const { nativeElement } = await open(
    record,
    `{{ isVerified ? 'done' : codeSent ? 'code' : 'phone ' + phoneNumber }}`,
  );
  expect(nativeElement.textContent).toBe(shown);
});

it.each([
  ['shows an error if the code is wrong', 400, 2, 'wrong'],
  ['shows no error if there is no response', 0, 2, 'open'],
  ['shows success if the code was accepted, but the response was lost', 0, 3, 'done'],
])('the dialog that verifies a phone number %s', async (_, statusCode, verificationStatusId, shown) => {
  const record = { verificationStatusId: 2, phones };
  const template = `<button (click)="code = '123456'; verify()"></button>{{ isVerified ? 'done' : verifyError ? 'wrong' : 'open' }}`;
  const fixture = await open(record, template, async () => {
    record.verificationStatusId = verificationStatusId;
    throw { statusCode };
  });
  fixture.nativeElement.querySelector('button').click();
  await fixture.whenStable();
  expect(fixture.nativeElement.textContent).toBe(shown);
});

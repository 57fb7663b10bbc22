import { TestBed } from '@angular/core/testing';
import { User } from '../account/user';
import { Api } from '../frame/api/api';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { PaymentsService } from './payments-service';
import { StoredCards } from './stored-cards';

it('leaves the note for the courier out of the billing address of a new card', async () => {
  const home = { street: 'Bialik St', houseNumber: 5, text2: 'Ring twice', city: 'Ramat Gan' };
  const dialog = vi.fn().mockResolvedValue(true);
  TestBed.configureTestingModule({
    providers: [
      { provide: User, useValue: { getUserSettings: async () => ({ addresses: [home] }) } },
      { provide: MDesign, useValue: { dialog } },
      { provide: Config, useValue: { retailer: { settings: { useDeliveryAddressAsBilling: true } } } },
      ...[Api, PaymentsService].map(provide => ({ provide, useValue: {} })),
    ],
  });
  const sent = await TestBed.inject(StoredCards).offerAddressForBilling();
  expect(dialog.mock.lastCall![0].inputs).toEqual({ compiledUserAddress: 'Bialik St 5 Ramat Gan' });
  expect(sent).toMatchObject({ sendUserAddress: true, address: 'Bialik St 5', city: 'Ramat Gan' });
});

it('the stored cards count as out of date if they can’t be reloaded', async () => {
  const user = { timesRead: 1, unread: { statusCode: 0 }, getUserSettings: async () => ({}) };
  TestBed.configureTestingModule({
    providers: [
      { provide: User, useValue: user },
      { provide: MDesign, useValue: { confirm: async () => false, askYesOrNo: async () => false } },
      ...[Api, Config, PaymentsService].map(provide => ({ provide, useValue: {} })),
    ],
  });
  const stored = TestBed.inject(StoredCards);
  await stored.reloadAccount();
  expect(stored.isOutOfDate).toBe(true);
  user.timesRead++;
  expect(stored.isOutOfDate).toBe(false);
});

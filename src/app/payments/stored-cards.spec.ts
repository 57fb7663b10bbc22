import { TestBed } from '@angular/core/testing';
import { User } from '../account/user';
import { Api } from '../frame/api/api';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { PaymentsService } from './payments-service';
import { StoredCards } from './stored-cards';

it('offers another try at reading them until they have been read, and not after each later failure', async () => {
  const user = { timesRead: 1, unread: { statusCode: 0 }, getUserSettings: async () => ({}) };
  TestBed.configureTestingModule({
    providers: [
      { provide: User, useValue: user },
      { provide: MDesign, useValue: { confirm: async () => false, ask: async () => false } },
      ...[Api, Config, PaymentsService].map(provide => ({ provide, useValue: {} })),
    ],
  });
  const stored = TestBed.inject(StoredCards);
  await stored.readAgain();
  expect(stored.isBehind).toBe(true);
  user.timesRead++;
  expect(stored.isBehind).toBe(false);
});

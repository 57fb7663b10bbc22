import { inject } from '@angular/core';
import { hasOtherCard } from '../account/login-data';
import { Session } from '../account/session';
import { User } from '../account/user';
import { Cart } from '../cart/cart';
import { whenBack, whenOld } from '../frame/when-back';
import { StartAfresh } from './start-afresh';

/** The shopper may have another address, card or number of points since, or have renewed a membership elsewhere. */
export function followShopper(): void {
  const [afresh, cart, session, user] = [inject(StartAfresh), inject(Cart), inject(Session), inject(User)];
  whenOld(async () => {
    if (!session.getUserLoginData()) return;
    // With another loyalty card the app starts afresh.
    if (afresh.isHalfDone) throw undefined;
    await user.renew();
  });
  // Who has joined a club in another tab pays its prices in this one, too.
  whenBack(async () => {
    const [login, { id, loyaltyClubCardId, loyaltyClubs }] = [session.getUserLoginData(), user.settings];
    const card = loyaltyClubCardId || loyaltyClubs?.[0]?.loyaltyCardId;
    if (!login || id !== login.uid || !hasOtherCard(login, { loyaltyClubCardId: card })) return;
    await user.renew();
    await cart.init();
  });
}

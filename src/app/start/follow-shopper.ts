import { inject } from '@angular/core';
import { hasOtherCard } from '../account/login-data';
import { Session } from '../account/session';
import { User } from '../account/user';
import { Cart } from '../cart/cart';
import { onReturnOrReconnect, refreshWhenOld } from '../frame/when-back';
import { StartAfresh } from './start-afresh';

/**
 * Reads the shopper's account again when they return to the app after some time, because it may have changed elsewhere:
 * their address, card, points or membership.
 */
export function keepAccountFresh(): void {
  const [afresh, cart, session, user] = [inject(StartAfresh), inject(Cart), inject(Session), inject(User)];
  refreshWhenOld(async () => {
    if (!session.getUserLoginData()) return;
    // If the loyalty card has changed, `reloadInBackground` also reloads the app. If the shopper would lose something
    // by that, this function rejects instead, and `refreshWhenOld` calls it again later.
    if (afresh.wouldLoseWork) throw undefined;
    await user.reloadInBackground();
  });
  // If the shopper has joined a club in another tab, this tab needs the club's prices, too.
  onReturnOrReconnect(async () => {
    const [login, { id, loyaltyClubCardId, loyaltyClubs }] = [session.getUserLoginData(), user.settings];
    const card = loyaltyClubCardId || loyaltyClubs?.[0]?.loyaltyCardId;
    if (!login || id !== login.uid || !hasOtherCard(login, { loyaltyClubCardId: card })) return;
    await user.reloadInBackground();
    await cart.init();
  });
}

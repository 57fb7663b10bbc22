import { inject } from '@angular/core';
import { Session } from '../account/session';
import { User } from '../account/user';
import { whenOld } from '../frame/when-back';
import { StartAfresh } from './start-afresh';

/** The shopper may have another address, card or number of points since, or have renewed a membership elsewhere. */
export function followShopper(): void {
  const [afresh, session, user] = [inject(StartAfresh), inject(Session), inject(User)];
  whenOld(async () => {
    if (!session.getUserLoginData()) return;
    // With another loyalty card the app starts afresh.
    if (afresh.isHalfDone) throw undefined;
    await user.renew();
  });
}

import { Location } from '@angular/common';
import { inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { queryOf, withParams } from '../frame/config/start-address';
import { Session } from './session';

/**
 * A link from the retailer's own login brings who logged in there: takes that over, whoever was logged in before, and
 * answers whether there was such a link. The address forgets the token first.
 */
export function takeLoginFromAddress(): boolean {
  const [location, session, state] = [inject(Location), inject(Session), inject(StateService)];
  const url = location.path();
  const query = queryOf(url);
  const [id, token] = [query.get('id'), query.get('token')];
  if (!id || !token) return false;

  const used = { loginOrRegister: null, token: null };
  location.replaceState(withParams(url, { ...used, id: null, externalReturn: null }));
  void state.go(query.get('externalReturn') === 'app.cart' ? 'app.cart' : '.', used, { location: 'replace' });

  session.forget();
  // The next failure isn't shown: the shopper asked for nothing.
  session.isSSOLoginInProgress = true;
  session.loginWithToken({ userId: id, token }).then(
    () => (session.isSSOLoginInProgress = false),
    () => undefined,
  );
  return true;
}

import { Location } from '@angular/common';
import { inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { queryOf, withParams } from '../frame/config/start-address';

/** What links in mails ask for once the shop is there. */
export interface StartLinks {
  isInvitation: boolean;
}

/** Takes from the address what links in mails bring, before the first screen reads it. */
export function readStartLinks(): StartLinks {
  const [location, state] = [inject(Location), inject(StateService)];
  const url = location.path();
  const query = queryOf(url);
  const [inviteId, promotionId] = [query.get('inviteId'), query.get('promotionId')];
  const isInvitation = !!inviteId && !!promotionId;
  if (isInvitation) {
    // The registration reads them.
    localStorage.setItem('inviteId', inviteId);
    localStorage.setItem('promotionId', promotionId);
    location.replaceState(withParams(url, { inviteId: null, promotionId: null }));
  }
  if (query.get('resetPasswordCode') && query.get('email')) {
    query.delete('loginOrRegister');
    const path = state.href('app.forgottenPassword')?.replace(/^#/, '').split('?')[0];
    location.replaceState(`${path}?${query}`);
  }
  return { isInvitation };
}

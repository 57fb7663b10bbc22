import type { StateDeclaration } from '@uirouter/angular';
import { pathOf } from '../config/start-address';

/** Which shoppers may open a screen. */
export const PAGE_ACCESS = {
  ALLOW: 0,
  NOT_LOGGED_IN: 1,
  LOGGED_IN: 2,
  USER_VERIFIED: 3,
  ORGANIZATION_ADMIN: 4,
  NOT_ORGANIZATION_MEMBER: 5,
} as const;
export type PageAccess = (typeof PAGE_ACCESS)[keyof typeof PAGE_ACCESS];

const { LOGGED_IN, USER_VERIFIED, ORGANIZATION_ADMIN, NOT_ORGANIZATION_MEMBER } = PAGE_ACCESS;
const FOR_SHOPPERS: readonly unknown[] = [LOGGED_IN, USER_VERIFIED, ORGANIZATION_ADMIN, NOT_ORGANIZATION_MEMBER];

export const requiresLogin = ({ data }: StateDeclaration): boolean => FOR_SHOPPERS.includes(data?.stateAccess);

/**
 * Whether the screen shows something that belongs to one shopper, such as an order. This is assumed if the screen
 * requires a login and has a number in its URL.
 */
export const belongsToOneShopper = (state: StateDeclaration, address: string): boolean =>
  requiresLogin(state) && /\d/.test(pathOf(address));

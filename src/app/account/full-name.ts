import type { UserSettings } from './types';

/** Returns the shopper's first and last name, or the one of them that is known. */
export const fullName = ({ firstName, lastName }: Pick<UserSettings, 'firstName' | 'lastName'>): string =>
  [firstName, lastName].filter(Boolean).join(' ');

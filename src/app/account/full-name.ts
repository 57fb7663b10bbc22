import type { UserSettings } from './types';

/** A shopper's name as far as it is known. */
export const fullName = ({ firstName, lastName }: Pick<UserSettings, 'firstName' | 'lastName'>): string =>
  [firstName, lastName].filter(Boolean).join(' ');

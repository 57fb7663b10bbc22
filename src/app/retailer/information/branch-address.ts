import type { Branch } from '../../frame/config/types';

/** Street and city of a shop, as far as they are known. */
export const branchAddress = ({ location, city }: Branch): string => [location, city].filter(Boolean).join(', ');

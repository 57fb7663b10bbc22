import type { Area, Branch, RetailerSettings } from '../frame/config/types';
import { DELIVERY_TYPES, DeliveryType } from './enums';

const SERVABLE: readonly DeliveryType[] = [
  DELIVERY_TYPES.DELIVERY,
  DELIVERY_TYPES.EXPRESS_DELIVERY,
  DELIVERY_TYPES.PICKUP,
];

/** Whether the shopper can choose an area of this type. */
export const isServable = ({ deliveryTypeId }: Area): boolean => SERVABLE.includes(deliveryTypeId);

export const isOpen = ({ isDisabled, isOnline }: Branch): boolean => !isDisabled && !!isOnline;

/**
 * Returns the branches of the shopper's organisation. Shoppers without one get all branches that aren't institutional.
 */
export const visibleBranches = ({ branches }: RetailerSettings, organizationBranches: number[] | null): Branch[] =>
  branches.filter(({ id, isInstitutional }) =>
    organizationBranches ? organizationBranches.includes(id) : !isInstitutional,
  );

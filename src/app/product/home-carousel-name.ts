import { QV_HOME_PAGE_COMPONENT_TYPES } from './enums';

const NAMES: Record<number, string> = {
  [QV_HOME_PAGE_COMPONENT_TYPES.LARGE_PRODUCTS_CAROUSEL]: 'large-products',
  [QV_HOME_PAGE_COMPONENT_TYPES.PRODUCTS_CAROUSEL]: 'normal-products',
  [QV_HOME_PAGE_COMPONENT_TYPES.SPECIALS_CAROUSEL]: 'specials-products',
  [QV_HOME_PAGE_COMPONENT_TYPES.LINKS_CAROUSEL]: 'links-products',
};

/**
 * Returns the name of the list from which a product was opened or added, for analytics. For a carousel on the home
 * screen, the name contains its type and position.
 */
export function extractHomeCarouselName(source?: string, type?: number, position?: number): string {
  if (!source) return 'Not Set Yet';
  if (source !== 'home-page-carousel' || !Number.isFinite(type) || !Number.isFinite(position)) return source;
  return `${source} ${NAMES[type!] ?? ''} ${position}`;
}

import type { StateService } from '@uirouter/angular';
import { WEB_PAGE_LOCATIONS } from '../../catalog/enums';
import type { RetailerSettings } from '../config/types';
import { isInternalUrl } from '../routing/links';

/** Where a retailer's link belongs. */
export const LINK_LOCATIONS = { BOTTOM: 0, TOP: 1 } as const;

export interface MenuLink {
  href: string;
  text: string;
  image?: string;
  target?: '_blank';
}

/** The retailer's links and pages for the side menu, and whether there are others. */
export function menuLinks(retailer: RetailerSettings | undefined, state: StateService) {
  const { toolbar = [], publishedWebPages = [] } = retailer ?? {};
  const links = toolbar
    .filter(({ location }) => location === LINK_LOCATIONS.TOP)
    .map(({ id, name: text, url = '', embedded, imageUrl: image }): MenuLink =>
      embedded
        ? { text, image, href: state.href('app.links', { linkId: id })! }
        : { text, image, href: url, target: isInternalUrl(url) ? undefined : '_blank' },
    );
  const pages = publishedWebPages
    .filter(({ locationInWebsite }) => locationInWebsite === WEB_PAGE_LOCATIONS.HEADER)
    .map(({ id, name: text, iconUrl: image }): MenuLink => ({ text, image, href: state.href('app.webPage', { id })! }));
  const primaryLinks = [...links, ...pages];
  return { primaryLinks, showMoreLinks: primaryLinks.length < toolbar.length + publishedWebPages.length };
}

import type { StateService } from '@uirouter/angular';
import { WEB_PAGE_LOCATIONS } from '../../product/enums';
import type { RetailerSettings } from '../../frame/config/types';
import { isInternalUrl } from '../../frame/routing/links';

/** Where a retailer's link belongs. */
const LINK_LOCATIONS = { BOTTOM: 0, TOP: 1 } as const;

export interface MenuLink {
  href: string;
  text: string;
  image?: string;
  target?: '_blank';
}

/** The retailer's links and pages that belong into the side menu, or those on the page of further links. */
export function retailerLinks(
  { toolbar = [], publishedWebPages = [] }: Partial<RetailerSettings>,
  state: StateService,
  isInMenu: boolean,
): MenuLink[] {
  const location = isInMenu ? LINK_LOCATIONS.TOP : LINK_LOCATIONS.BOTTOM;
  const locationInWebsite = isInMenu ? WEB_PAGE_LOCATIONS.HEADER : WEB_PAGE_LOCATIONS.FOOTER;
  const links = toolbar
    .filter(link => link.location === location)
    .map(({ id, name: text, url = '', embedded, imageUrl: image }): MenuLink =>
      embedded
        ? { text, image, href: state.href('app.links', { linkId: id })! }
        : { text, image, href: url, target: isInternalUrl(url) ? undefined : '_blank' },
    );
  const pages = publishedWebPages
    .filter(page => page.locationInWebsite === locationInWebsite)
    .map(({ id, name: text, iconUrl: image }): MenuLink => ({ text, image, href: state.href('app.webPage', { id })! }));
  return [...links, ...pages];
}

/** The links for the side menu, and whether there are others. */
export function menuLinks(retailer: RetailerSettings | undefined, state: StateService) {
  const { toolbar = [], publishedWebPages = [] } = retailer ?? {};
  const primaryLinks = retailerLinks({ toolbar, publishedWebPages }, state, true);
  return { primaryLinks, showMoreLinks: primaryLinks.length < toolbar.length + publishedWebPages.length };
}

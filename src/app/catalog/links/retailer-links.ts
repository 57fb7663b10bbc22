import type { StateService } from '@uirouter/angular';
import { WEB_PAGE_LOCATIONS } from '../../product/enums';
import type { RetailerSettings } from '../../frame/config/types';
import { isInternalUrl } from '../../frame/routing/links';

/** Where the retailer wants a link: in the side menu (`TOP`) or on the screen "More links" (`BOTTOM`). */
const LINK_LOCATIONS = { BOTTOM: 0, TOP: 1 } as const;

export interface MenuLink {
  href: string;
  text: string;
  image?: string;
  target?: '_blank';
}

/** Returns the retailer's links and web pages for the side menu, or those for the screen "More links". */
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

/** Returns the links for the side menu, and whether the retailer has more links. */
export function menuLinks(retailer: RetailerSettings | undefined, state: StateService) {
  const { toolbar = [], publishedWebPages = [] } = retailer ?? {};
  const primaryLinks = retailerLinks({ toolbar, publishedWebPages }, state, true);
  return { primaryLinks, showMoreLinks: primaryLinks.length < toolbar.length + publishedWebPages.length };
}

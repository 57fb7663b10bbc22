import { inject } from '@angular/core';
import { StateRule, UIRouter, parseUrl } from '@uirouter/angular';
import { MDesign } from '../frame/dialogs/m-design';
import { quietly } from '../frame/quietly';
import { useHash, withoutInvalidEncoding } from '../frame/routing/address';
import { withLanguage } from '../frame/routing/language-path';
import { Links, isInternalUrl } from '../frame/routing/links';
import type { StateData } from '../frame/routing/screen';

/**
 * Returns a function that opens links to the shop itself within the phone app, although the links ask for a new window.
 * Texts, such as the terms, open in a dialog, so that nothing that the shopper has typed is lost. The function returns
 * false for links that a browser has to open.
 */
export function createInsideOpener(): (link: HTMLAnchorElement | HTMLAreaElement, event: Event) => boolean {
  const [design, links, router] = [inject(MDesign), inject(Links), inject(UIRouter)];
  return (link, event) => {
    const url = links.inAppUrl(link.href);
    if (!url) return false;
    const address = withoutInvalidEncoding(withLanguage(url));
    const { rule } = router.urlService.match({ path: parseUrl(address).path, search: {}, hash: '' });
    const text = ((rule as Partial<StateRule>).state?.data as StateData | undefined)?.text;
    if (text) {
      const load = () => import('../retailer/text-dialog').then(m => m.TextDialog);
      quietly(design.dialog({ load, inputs: { text }, multiple: true }));
      return true;
    }
    const isInternal = isInternalUrl(link.href);
    // A browser can open the web shop's URLs, too, and keeps what was typed in a form.
    if (!isInternal && link.closest('form, qv-dialog-container')) return false;
    // But it can't open URLs on the phone.
    if (!useHash || !isInternal) return links.go(url, event);
    links.openLinkInApp(event, link.href);
    return true;
  };
}

import { Location } from '@angular/common';
import { Injectable, Injector, inject } from '@angular/core';
import { UIRouter, UrlRuleType, getParams, parseUrl } from '@uirouter/angular';
import { Retailer } from '../config/retailer';
import { withParams } from '../config/start-address';
import { MDesign } from '../dialogs/m-design';
import { quietly } from '../quietly';
import { Reload } from '../reload';
import { staysInWindow } from '../shell/links';
import { NativeShellService } from '../shell/native-shell-service';
import { tryParseUrl } from '../url';
import { useHash, withoutInvalidEncoding } from './address';
import { withLanguage, withoutLanguage } from './language-path';
import { namesAnotherShop } from './named-shop';

/** The schemes of the links that the app follows. Links with other schemes could run scripts. */
const SCHEMES = /^(https?|app|file|mailto|tel|sms|geo|maps|waze|whatsapp|viber|tg):/;

const IS_PATH = /^\/(?!\/)/;
const IS_FILE = /^[^?#]*\.\w+([?#]|$)/;

/**
 * Parses a link. In the phone app, the page's URL may be "app://localhost/index.html", for example. Links such as
 * "//maker.example" and "?special=5001" mustn't get its scheme and its path.
 */
const parse = (url: string): URL | undefined =>
  tryParseUrl(url.replace(/^\/\//, 'https://'), useHash ? document.baseURI : location.href);

/** Whether a URL has the same scheme and host as the page. In the phone app, the web shop's URLs usually don't. */
export function isInternalUrl(url: string): boolean {
  // Doesn't compare the origins, because that of the phone app may be "null", like that of links such as "tel:".
  const { protocol, host } = parse(url) ?? {};
  return protocol === location.protocol && host === location.host;
}

/**
 * Whether the browser should open the tapped link elsewhere, such as in a new tab, because a key like Ctrl is held
 * down.
 */
export const opensElsewhere = ({ ctrlKey, metaKey, shiftKey, altKey, target }: MouseEvent): boolean =>
  (ctrlKey || metaKey || shiftKey || altKey) && !!(target as Element).closest('a, area');

/** Finds the place on the screen that a link such as "#returns" leads to. Older texts mark it with `<a name>`. */
function findPlace(name: string): Element | undefined {
  const decoded = decodeURIComponent(withoutInvalidEncoding(name));
  return document.getElementById(name) ?? document.getElementById(decoded) ?? document.getElementsByName(decoded)[0];
}

/** Follows links, for example in banners and texts. */
@Injectable({ providedIn: 'root' })
export class Links {
  private readonly injector = inject(Injector);
  private readonly location = inject(Location);
  private readonly router = inject(UIRouter);
  private readonly retailer = inject(Retailer);
  private readonly shell = inject(NativeShellService).shell;

  /**
   * Opens the screen with this URL, such as "/specials". Returns false if there is none. `event` is the tap on the
   * link, if there was one.
   */
  go(url: string, event?: Event): boolean {
    const address = withoutInvalidEncoding(withLanguage(url));
    const { path, search, hash } = parseUrl(address);
    const parts = { path, search: getParams(search), hash };
    const { rule, match } = this.router.urlService.match(parts);
    const type: UrlRuleType = rule.type;
    if (type !== 'STATE') {
      return type === 'URLMATCHER' && this.go(String(rule.handler(match, parts, this.router)), event);
    }
    // A dialog with the link would refuse to open the screen, or cover it.
    if ((event?.target as Element | null | undefined)?.closest('qv-dialog-container')) {
      this.injector.get(MDesign).makeWay();
    }
    const { globals, stateService } = this.router;
    // In the frame of a hub, the URL of each screen needs `hubId`. Without it, the hub would get no messages after a
    // reload.
    const { hubId } = globals.params;
    if (namesAnotherShop(address, this.location.path())) {
      this.injector.get(Reload).reloadAtLink(hubId ? withParams(address, { hubId }) : address);
      return true;
    }
    const { state } = rule as unknown as { state: string };
    const opened = quietly(stateService.go(state, { ...match, hubId }, { inherit: false }));
    // A new screen has no content yet when it opens.
    if (hash) void opened.then(() => setTimeout(() => findPlace(hash)?.scrollIntoView()));
    return true;
  }

  /**
   * Returns the part of a URL that names the screen, or undefined if the URL leads out of the shop. The phone app also
   * opens the screens of links to the web shop, because the shopper is logged in there, and has their cart.
   */
  inAppUrl(link: string): string | undefined {
    const url = parse(link);
    if (!url || !(isInternalUrl(link) || this.isOfWebShop(url))) return undefined;
    const { pathname, search, hash } = url;
    // The screen is behind "#" in URLs of the phone app, and behind "#!" in older links, such as "#!/cart". Other pages
    // on the server, such as "/leaflet/index.html#/2", may use the "#" for themselves.
    const isOfApp = withoutLanguage(pathname) === '/' || pathname === location.pathname;
    return (isOfApp && /^#!?(\/.*)/.exec(hash)?.[1]) || pathname + search + hash;
  }

  /**
   * Follows a link of the retailer, for example in a banner. In a browser, only links that begin with "/" open in this
   * window.
   */
  goToBannerHref(link?: string | null, target = '_blank', event?: Event): void {
    const url = link && parse(link);
    if (!url) return;
    const screen = this.shell || IS_PATH.test(link) ? this.inAppUrl(link) : undefined;
    if (screen && this.go(screen, event)) return;
    let { href } = url;
    if (this.shell && screen && isInternalUrl(link)) {
      // The phone app has no server. If this isn't a file on the web shop's server either, opens the home screen.
      const { domain } = this.retailer.latestSettings ?? {};
      if (!domain || !IS_FILE.test(screen)) return void this.go('/', event);
      href = `https://${domain}${screen}`;
    }
    if (!SCHEMES.test(href)) return;
    const { documentViewer } = qv;
    const isFile = href.includes('.pdf') && !!documentViewer && !href.startsWith(documentViewer);
    if (this.shell?.inAppBrowser && isFile) {
      window.open(`${documentViewer}/gview?embedded=true&url=${encodeURIComponent(href)}`, '_system');
    } else if (this.shell && (this.shell.platform === 'ios' || !href.startsWith('http'))) {
      // No browser can open links such as "tel:".
      window.open(href, '_system');
    } else if (target === '_current') {
      // The browser follows the caller's own link.
    } else if (this.shell) window.open(href, target);
    // "noopener" keeps the new page from navigating the shop's page.
    else window.open(link, '_blank', 'noopener');
  }

  /** In the phone app, opens links to the web shop as screens of the app, and links to other sites in a browser. */
  openLinkInApp(event: Event, href?: string, target?: string): void {
    if (!this.shell || !href) return;
    event.preventDefault();
    this.goToBannerHref(href, target, event);
  }

  /** In the phone app, whether a URL leads to the web shop. Its domain may be another one than that of the back end. */
  private isOfWebShop({ href, host }: URL): boolean {
    if (!this.shell) return false;
    const { domain } = this.retailer.latestSettings ?? {};
    return this.retailer.isBackEndUrl(href) || host.replace(/^www\./, '') === domain?.replace(/^www\./, '');
  }

  /** Begins to handle taps on links to this shop, so that they open a screen without reloading the page. */
  followClicks(): void {
    document.addEventListener('click', event => {
      const link = (event.target as Element).closest?.<HTMLAnchorElement | HTMLAreaElement>('a, area');
      const href = link?.getAttribute('href');
      // The phone app can't download files. It opens their URLs like others.
      const isDownload = !this.shell && link?.hasAttribute('download');
      const isPlain = !event.defaultPrevented && !event.button && staysInWindow(link?.target) && !isDownload;
      if (!href || !isPlain || opensElsewhere(event)) return;
      if (/^#(?!!?\/)/.test(href)) {
        // The link leads to a place on the current screen. The browser would open the home screen and look for the
        // place there, because the page's base URL is "/".
        event.preventDefault();
        findPlace(href.slice(1))?.scrollIntoView();
      } else if (this.shell) {
        // In the phone app, a page without a screen would replace the app. Links such as "tel:" are left to the phone.
        // Opens the page in the phone's own browser, because only that can go on to another app, such as a messenger.
        if (isInternalUrl(href) || /^(https?:)?\/\//i.test(href)) this.openLinkInApp(event, href, '_system');
      } else {
        const address = this.inAppUrl(href);
        if (address && this.go(address, event)) event.preventDefault();
      }
    });
  }
}

import { Location } from '@angular/common';
import { Injectable, Injector, inject } from '@angular/core';
import { UIRouter, UrlRuleType, getParams, parseUrl } from '@uirouter/angular';
import { Retailer } from '../config/retailer';
import { MDesign } from '../dialogs/m-design';
import { quietly } from '../quietly';
import { Reload } from '../reload';
import { staysInWindow } from '../shell/links';
import { NativeShellService } from '../shell/native-shell-service';
import { tryParseUrl } from '../url';
import { withoutInvalidEncoding } from './address';
import { withLanguage } from './language-path';
import { namesAnotherShop } from './named-shop';

/** The schemes of the links that the app follows. Links with other schemes could run scripts. */
const SCHEMES = /^(https?|app|file|mailto|tel|sms|geo|maps|waze|whatsapp|viber|tg):$/;

const IS_PATH = /^\/(?!\/)/;
const IS_FILE = /^[^?#]*\.\w+([?#]|$)/;

const parse = (url: string): URL | undefined => tryParseUrl(url, location.href);

/** Whether a URL has the same origin as the page. In the phone app, the web shop's URLs usually don't. */
export const isInternalUrl = (url: string): boolean => parse(url)?.origin === location.origin;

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

  /** Opens the screen with this URL, such as "/specials". Returns false if there is none. */
  go(url: string): boolean {
    const address = withoutInvalidEncoding(withLanguage(url));
    const { path, search, hash } = parseUrl(address);
    const parts = { path, search: getParams(search), hash };
    const { rule, match } = this.router.urlService.match(parts);
    const type: UrlRuleType = rule.type;
    if (type === 'STATE' && namesAnotherShop(address, this.location.path())) {
      this.injector.get(Reload).reloadAtLink(address);
      return true;
    }
    if (type === 'STATE') {
      const { state } = rule as unknown as { state: string };
      const opened = quietly(this.router.stateService.go(state, match, { inherit: false }));
      if (hash) void opened.then(() => findPlace(hash)?.scrollIntoView());
      return true;
    }
    return type === 'URLMATCHER' && this.go(String(rule.handler(match, parts, this.router)));
  }

  /** Returns the part of a URL that names the screen. In the phone app, it is behind the "#". */
  inAppUrl(url: string): string {
    const { pathname, search, hash } = new URL(url, location.href);
    const isBehindHash = hash.startsWith('#/') && !this.router.urlService.config.html5Mode();
    return isBehindHash ? hash.slice(1) : pathname + search + hash;
  }

  /**
   * Follows a link of the retailer, for example in a banner. Only links that begin with "/" open in this window. The
   * phone app also opens links to the web shop as screens, because the shopper is logged in there, and has their cart.
   */
  goToBannerHref(given?: string | null, target = '_blank'): void {
    if (!given) return;
    // In the phone app, relative URLs such as "?special=5001" are those of its screens, too.
    const isRelative = !!this.shell && !IS_PATH.test(given) && isInternalUrl(given);
    let link = isRelative ? this.inAppUrl(given) : given;
    const isPath = IS_PATH.test(link);
    const url = parse(link);
    if (!url) return;
    const screen = isPath ? link : this.isOfWebShop(url) && url.pathname + url.search + url.hash;
    if (screen && this.go(screen)) return;
    if (isPath && this.shell) {
      // The phone app has no server. If this isn't a file on the web shop's server either, opens the home screen.
      const { domain } = this.retailer.latestSettings ?? {};
      if (!domain || !IS_FILE.test(link)) return void this.go('/');
      link = `https://${domain}${link}`;
    }
    const { protocol = '' } = parse(link) ?? {};
    if (!SCHEMES.test(protocol)) return;
    if (link.includes('.pdf') && this.shell?.inAppBrowser && qv.documentViewer) {
      const url = `${qv.documentViewer}/gview?embedded=true&url=${encodeURIComponent(link)}`;
      window.open(url, '_system');
    } else if (this.shell && (this.shell.platform === 'ios' || !protocol.startsWith('http'))) {
      // No browser can open links such as "tel:".
      window.open(link, '_system');
    } else if (this.shell && target !== '_current') window.open(link, target);
    // "noopener" keeps the new page from navigating the shop's page.
    else if (target !== '_current') window.open(link, '_blank', 'noopener');
  }

  /** In the phone app, opens links to the web shop as screens of the app, and links to other sites in a browser. */
  openLinkInApp(event: Event, href?: string, target?: string): void {
    // Follows paths itself, too, because `innerUrl` cuts off those with a dot, such as "/search/St. Louis".
    const isPath = IS_PATH.test(href ?? '');
    const url = this.shell && href && (isPath || !isInternalUrl(href)) && parse(href);
    if (!url) return;
    event.preventDefault();
    if (isPath || this.isOfWebShop(url)) this.leaveDialog(event);
    this.goToBannerHref(href, target);
  }

  /** If the tapped link is in a dialog, the dialog would refuse to open the link's screen, or cover it. */
  private leaveDialog({ target }: Event): void {
    if ((target as Element | null)?.closest('qv-dialog-container')) this.injector.get(MDesign).makeWay();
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
      // Older links begin with "#!", as in "#!/cart".
      const href = link?.getAttribute('href')?.replace(/^#!(?=\/)/, '');
      // The phone app can't download files. It opens their URLs like others.
      const isDownload = !this.shell && link?.hasAttribute('download');
      const isPlain = !event.defaultPrevented && !event.button && staysInWindow(link?.target) && !isDownload;
      if (!href || !isPlain || opensElsewhere(event)) return;
      // In the phone app, a page without a screen would replace the app. Links such as "tel:" are left to the phone.
      // Opens the page in the phone's own browser, because only that can go on to another app, such as a messenger.
      if (/^(https?:\/)?\//i.test(href)) this.openLinkInApp(event, href, '_system');
      if (event.defaultPrevented || !isInternalUrl(href)) return;
      if (/^#(?!\/)/.test(href)) {
        // The link leads to a place on the current screen. The browser would open the home screen and look for the
        // place there, because the page's base URL is "/".
        event.preventDefault();
        findPlace(href.slice(1))?.scrollIntoView();
        return;
      }
      this.leaveDialog(event);
      const address = this.inAppUrl(href);
      if (this.go(address)) event.preventDefault();
      else if (this.shell) {
        // The page would replace the app, also if the link doesn't begin with "/".
        event.preventDefault();
        this.goToBannerHref(address, '_system');
      }
    });
  }
}

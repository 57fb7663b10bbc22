import { Location } from '@angular/common';
import { Injectable, Injector, inject } from '@angular/core';
import { UIRouter, UrlRuleType, getParams, parseUrl } from '@uirouter/angular';
import { Retailer } from '../config/retailer';
import { Reload } from '../reload';
import { NativeShellService } from '../shell/native-shell-service';
import { tryParseUrl } from '../url';
import { readable } from './address';
import { inLanguage } from './language-path';
import { namesAnotherShop } from './named-shop';

/** Anything else, such as a script, isn't followed. */
const SCHEMES = ['http:', 'https:', 'app:', 'file:', 'mailto:', 'maps:', 'tel:', 'geo:'];

const parse = (url: string): URL | undefined => tryParseUrl(url, location.href);

/** Whether an address is this shop's. */
export const isInternalUrl = (url: string): boolean => parse(url)?.origin === location.origin;

/** The browser is to open the link elsewhere, such as in a new tab. */
export const isForTab = ({ ctrlKey, metaKey, shiftKey, altKey, target }: MouseEvent): boolean =>
  (ctrlKey || metaKey || shiftKey || altKey) && !!(target as Element).closest('a');

/** Follows links in banners and texts. */
@Injectable({ providedIn: 'root' })
export class Links {
  private readonly injector = inject(Injector);
  private readonly location = inject(Location);
  private readonly router = inject(UIRouter);
  private readonly retailer = inject(Retailer);
  private readonly shell = inject(NativeShellService).shell;

  /** Moves to an address of this shop, such as "/specials". False when no screen has it. */
  go(url: string): boolean {
    const address = readable(inLanguage(url));
    const { path, search, hash } = parseUrl(address);
    const parts = { path, search: getParams(search), hash };
    const { rule, match } = this.router.urlService.match(parts);
    const type: UrlRuleType = rule.type;
    if (type === 'STATE' && namesAnotherShop(address, this.location.path())) {
      this.injector.get(Reload).follow(address);
      return true;
    }
    if (type === 'STATE') {
      void this.router.stateService.go((rule as unknown as { state: string }).state, match, { inherit: false });
      return true;
    }
    return type === 'URLMATCHER' && this.go(String(rule.handler(match, parts, this.router)));
  }

  /** What of an address of this shop names its screen: in the phone app that lies behind the "#". */
  inAppAddress(url: string): string {
    const { pathname, search, hash } = new URL(url, location.href);
    const isBehindHash = hash.startsWith('#/') && !this.router.urlService.config.html5Mode();
    return isBehindHash ? hash.slice(1) : pathname + search + hash;
  }

  /** Follows a banner's link, in a window of its own when it leaves the shop. */
  goToBannerHref(link?: string | null, target = '_blank'): void {
    if (!link) return;
    // What is no screen may be a file of the shop's server; the phone app has none.
    if (/^\/(?!\/)/.test(link) && (this.go(link) || (this.shell && this.go('/')))) return;
    if (!SCHEMES.includes(parse(link)?.protocol ?? '')) return;
    if (link.includes('.pdf') && this.shell?.inAppBrowser && qv.documentViewer) {
      const url = `${qv.documentViewer}/gview?embedded=true&url=${encodeURIComponent(link)}`;
      window.open(url, '_system');
    } else if (this.shell?.platform === 'ios') window.open(link, '_system');
    else if (this.shell && target !== '_current') window.open(link, '_blank');
    // That page mustn't lead the shop's own elsewhere.
    else if (target !== '_current') window.open(link, '_blank', 'noopener');
  }

  /** Within the phone app, a link to the web shop leads to the same place there, and other sites open outside it. */
  followInApp(event: Event, href?: string): void {
    const url = this.shell && href && !isInternalUrl(href) && parse(href);
    if (!url) return;
    event.preventDefault();
    const isOfShop = this.retailer.isOwnAddress(url.href);
    if (!isOfShop || !this.go(url.pathname + url.search + url.hash)) this.goToBannerHref(href);
  }

  /** Plain links lead from screen to screen without loading the page anew. */
  followClicks(): void {
    document.addEventListener('click', event => {
      const link = (event.target as Element).closest?.('a');
      const href = link?.getAttribute('href');
      const isPlain = !event.defaultPrevented && !event.button && !link?.target && !link?.hasAttribute('download');
      if (!href || !isPlain || isForTab(event) || !isInternalUrl(href)) return;
      if (/^#(?!\/)/.test(href)) {
        // The browser would look for that place on the start page.
        event.preventDefault();
        document.getElementById(href.slice(1))?.scrollIntoView();
        return;
      }
      if (this.go(this.inAppAddress(href))) event.preventDefault();
    });
  }
}

import { Component, inject } from '@angular/core';
import { DomSanitizer, SafeResourceUrl } from '@angular/platform-browser';
import { StateService } from '@uirouter/angular';
import { Config } from '../../frame/config/config';
import { Root } from '../../frame/root';
import { tryParseUrl } from '../../frame/url';

/** Shows the target of one of the retailer's links, a page or a picture, inside the shop. */
@Component({
  selector: 'qv-link',
  template: `
    @if (isImage) {
      <img [alt]="title" [src]="src" />
    } @else if (src) {
      <iframe
        sandbox="allow-forms allow-popups allow-popups-to-escape-sandbox allow-same-origin allow-scripts"
        [title]="title"
        [src]="trusted"
      ></iframe>
    }
  `,
  styles: `
    :host {
      height: 100%;
    }

    img {
      margin: auto;
    }

    iframe {
      width: 100%;
      height: 100%;
    }
  `,
})
export class LinksCtrl {
  protected src?: string;
  protected trusted?: SafeResourceUrl;
  protected isImage = false;
  protected title = '';

  constructor() {
    const [config, root, sanitizer, state] = [inject(Config), inject(Root), inject(DomSanitizer), inject(StateService)];
    const { linkId, suffix } = state.params;
    void config.waitForInit().then(() => {
      const link = config.retailer?.toolbar?.find(({ id }) => id === Number(linkId));
      this.src = resolveLinkUrl(link?.url, suffix);
      if (!this.src) {
        console.error(`Redirected to home page, link ${linkId} does not exist`);
        return void state.go('app.home');
      }
      root.title = this.title = link!.name;
      this.isImage = /\.(png|jpe?g)(\?[^.]*)?$/.test(this.src);
      this.trusted = sanitizer.bypassSecurityTrustResourceUrl(this.src);
    });
  }
}

/**
 * Returns the URL to show: that of the retailer's link, followed by the `suffix` parameter of this screen's URL. With a
 * suffix, the screen shows another page of the same website. Returns undefined if the result is no web URL, or if it
 * leads to another website.
 */
export function resolveLinkUrl(url?: string, suffix = ''): string | undefined {
  const rest = suffix?.replace(/^\//, '');
  const address = (url ?? '').replace(/\/$/, '') + (rest ? `/${rest}` : '');
  if (!url) return undefined;
  const [own, joined] = [url, address].map(each => tryParseUrl(each, location.href));
  return joined && /^https?:$/.test(joined.protocol) && joined.origin === own?.origin ? address || '/' : undefined;
}

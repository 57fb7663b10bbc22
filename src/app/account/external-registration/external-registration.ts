import { Location } from '@angular/common';
import { Component, ElementRef, OnInit, inject, input, viewChild } from '@angular/core';
import { DomSanitizer, SafeResourceUrl } from '@angular/platform-browser';
import { StateService } from '@uirouter/angular';
import { withParams } from '../../frame/config/start-address';
import { Reload } from '../../frame/reload';
import { Root } from '../../frame/root';
import { ExternalRegistrationIFrameDialog } from '../external-registration-dialog';

/** What the page says: that it is ready, who logged in, or that the shopper gave up. */
type Message =
  | 'ready'
  | { isSuccess: true; data?: { foreignId?: string | number; token?: string } }
  | { isSuccess: false; isAbortedByUser?: boolean }
  | null;

/** The retailer's own page for logging in, in a frame. */
@Component({
  selector: 'external-registration',
  template: `
    <iframe #frame id="external_login" title="Login" [src]="iframeUrl"></iframe>
  `,
  styles: `
    iframe {
      width: 100%;
      height: min(720px, 100dvh - 48px);
    }
  `,
  host: { '(window:message)': 'receive($event)' },
})
export class ExternalRegistrationIFrameCtrl implements OnInit {
  private readonly dialog = inject(ExternalRegistrationIFrameDialog);
  private readonly location = inject(Location);
  private readonly reload = inject(Reload);
  private readonly root = inject(Root);
  private readonly sanitizer = inject(DomSanitizer);
  private readonly state = inject(StateService);
  readonly url = input.required<string>();
  readonly data = input.required<{ retailerId: number }>();

  protected iframeUrl?: SafeResourceUrl;
  private readonly frame = viewChild.required<ElementRef<HTMLIFrameElement>>('frame');

  ngOnInit(): void {
    const { protocol, href } = this.page;
    if (protocol === 'https:' || protocol === 'http:') {
      this.iframeUrl = this.sanitizer.bypassSecurityTrustResourceUrl(href);
    }
  }

  private get page(): URL {
    return new URL(this.url(), document.baseURI);
  }

  protected receive({ origin, data }: MessageEvent<Message>): void {
    if (origin !== this.page.origin) return;
    if (data === 'ready') {
      this.root.iframeIsReady = true;
      this.frame().nativeElement.contentWindow?.postMessage(this.data(), origin);
    } else if (typeof data !== 'object' || !data) return;
    else if (data.isSuccess) this.takeOver(data.data);
    else if (data.isAbortedByUser) this.dialog.hide();
  }

  /** The app starts anew with who logged in, which the login dialog's address brings. */
  private takeOver({ foreignId, token }: { foreignId?: string | number; token?: string } = {}): void {
    if (!foreignId || !token) return;
    const isCart = this.state.is('app.cart');
    const here = isCart ? (this.state.href('app.home') ?? '/') : this.location.path();
    const login = { loginOrRegister: '1', id: String(foreignId), token, ...(isCart && { externalReturn: 'app.cart' }) };
    // In place of this entry of the history, so that none keeps the token.
    this.location.replaceState(withParams(here, login));
    this.reload.reload();
  }
}

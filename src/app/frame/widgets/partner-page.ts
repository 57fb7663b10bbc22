import { Component, ElementRef, OnInit, inject, input, output, viewChild } from '@angular/core';
import { DomSanitizer, SafeResourceUrl } from '@angular/platform-browser';

/**
 * Returns a web page's URL in the form that Angular needs for a frame. Returns undefined for other URLs, such as
 * `javascript:` ones.
 */
export function frameUrl(url: string, sanitizer: DomSanitizer): SafeResourceUrl | undefined {
  const { protocol, href } = new URL(url, document.baseURI);
  return /^https?:$/.test(protocol) ? sanitizer.bypassSecurityTrustResourceUrl(href) : undefined;
}

/**
 * Shows a partner's page in a frame. When the page sends the message "ready", it gets `data`. Messages from other sites
 * are ignored.
 */
@Component({
  selector: 'partner-page',
  template: `
    <iframe #frame [id]="frameId()" [title]="heading()" [src]="address"></iframe>
  `,
  styles: `
    iframe {
      width: 100%;
      height: min(720px, 100dvh - 48px);
    }
  `,
  host: { '(window:message)': 'handleMessage($event)' },
})
export class PartnerPage implements OnInit {
  private readonly sanitizer = inject(DomSanitizer);
  readonly url = input.required<string>();
  readonly data = input.required<object>();
  readonly frameId = input.required<string>();
  readonly heading = input.required<string>();
  readonly ready = output();
  /** Emits each message of the page, except "ready". */
  readonly said = output<unknown>();

  protected address?: SafeResourceUrl;
  private readonly frame = viewChild.required<ElementRef<HTMLIFrameElement>>('frame');

  ngOnInit(): void {
    this.address = frameUrl(this.url(), this.sanitizer);
  }

  private get page(): URL {
    return new URL(this.url(), document.baseURI);
  }

  protected handleMessage({ origin, data }: MessageEvent): void {
    if (origin !== this.page.origin) return;
    if (data !== 'ready') return this.said.emit(data);
    this.ready.emit();
    this.frame().nativeElement.contentWindow?.postMessage(this.data(), origin);
  }
}

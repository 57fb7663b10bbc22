import { Component, ElementRef, OnInit, inject, input, output, viewChild } from '@angular/core';
import { DomSanitizer, SafeResourceUrl } from '@angular/platform-browser';

/** A web page's address as a frame takes it; nothing for a script or the like. */
export function frameAddress(url: string, sanitizer: DomSanitizer): SafeResourceUrl | undefined {
  const { protocol, href } = new URL(url, document.baseURI);
  return /^https?:$/.test(protocol) ? sanitizer.bypassSecurityTrustResourceUrl(href) : undefined;
}

/** A page of a partner in a frame. Once it says "ready" it gets `data`; only what it says itself is heard. */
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
  host: { '(window:message)': 'receive($event)' },
})
export class PartnerPage implements OnInit {
  private readonly sanitizer = inject(DomSanitizer);
  readonly url = input.required<string>();
  readonly data = input.required<object>();
  readonly frameId = input.required<string>();
  readonly heading = input.required<string>();
  readonly ready = output();
  /** Anything else that it says. */
  readonly said = output<unknown>();

  protected address?: SafeResourceUrl;
  private readonly frame = viewChild.required<ElementRef<HTMLIFrameElement>>('frame');

  ngOnInit(): void {
    this.address = frameAddress(this.url(), this.sanitizer);
  }

  private get page(): URL {
    return new URL(this.url(), document.baseURI);
  }

  protected receive({ origin, data }: MessageEvent): void {
    if (origin !== this.page.origin) return;
    if (data !== 'ready') return this.said.emit(data);
    this.ready.emit();
    this.frame().nativeElement.contentWindow?.postMessage(this.data(), origin);
  }
}

import { Component, computed, inject, input } from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';
import { tryParseUrl } from '../url';

/** Returns the URL at which a video starts automatically. `link` may lead to the video's page or to its player. */
export function videoUrl(link: string): string {
  const { pathname, searchParams } = tryParseUrl(link, location.href) ?? {};
  const id = encodeURIComponent(searchParams?.get('v') ?? '') || pathname?.split('/').findLast(Boolean);
  return `${qv.videoHost ?? location.origin}/embed/${id}?&showinfo=0&autoplay=1&rel=0`;
}

/** Plays a video of the video service. */
@Component({
  selector: 'qv-iframe',
  template: `
    <iframe [src]="address()" title="Video" allow="autoplay; fullscreen" allowfullscreen></iframe>
  `,
  styles: `
    :host,
    iframe {
      display: block;
      width: 100%;
      height: 100%;
    }
  `,
})
export class QvIframe {
  private readonly sanitizer = inject(DomSanitizer);
  readonly src = input.required<string>();
  protected readonly address = computed(() => this.sanitizer.bypassSecurityTrustResourceUrl(videoUrl(this.src())));
}

import { Component, computed, inject, input } from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';

/** Returns the URL at which a video starts automatically. `link` may lead to the video's page or to its player. */
export function videoUrl(link: string): string {
  const id = link.includes('embed') ? link.split('embed/').at(-1)!.split('?')[0] : link.split('=').at(-1)!;
  const video = encodeURIComponent(id.split('/').at(-1)!);
  return `${qv.videoHost ?? location.origin}/embed/${video}?&showinfo=0&autoplay=1&rel=0`;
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

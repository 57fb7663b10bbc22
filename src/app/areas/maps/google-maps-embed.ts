import { Component, computed, inject, input } from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';
import { GOOGLE_LANGUAGE_CODES } from './maps-data';

/** Shows a place on the maps service's own page, in a frame. No screen uses this component yet. */
@Component({
  selector: 'qv-google-maps-embed',
  template: '<iframe title="Map" allowfullscreen [src]="address()"></iframe>',
  styles: 'iframe { width: 100%; height: 100%; }',
})
export class GoogleMapsEmbed {
  private readonly sanitizer = inject(DomSanitizer);
  readonly options = input<{ mode?: string; center?: string; q?: string; languageId?: number; zoom?: number }>({});
  protected readonly address = computed(() => {
    const { mode = 'place', center, q, languageId = 2, zoom = 7 } = this.options();
    const query = new URLSearchParams({ key: qv.maps?.key ?? '' });
    for (const place of [center, q]) if (place) query.append('q', place);
    query.append('language', GOOGLE_LANGUAGE_CODES[languageId] ?? 'en');
    query.append('zoom', String(zoom));
    const url = `${qv.maps?.embed}/${encodeURIComponent(mode)}?${query}`;
    return this.sanitizer.bypassSecurityTrustResourceUrl(url);
  });
}

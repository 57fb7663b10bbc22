import { Pipe, SecurityContext, inject, PipeTransform } from '@angular/core';
import { DomSanitizer, SafeHtml } from '@angular/platform-browser';

/** Markup from outside for `[innerHTML]`: formatting, styles, links, pictures and frames stay, nothing that runs. */
@Pipe({ name: 'trustHtml', pure: false })
export class TrustHtmlPipe implements PipeTransform {
  private readonly sanitizer = inject(DomSanitizer);

  transform(text: string | null | undefined): SafeHtml {
    return this.sanitizer.sanitize(SecurityContext.HTML, text ?? '') ?? '';
  }
}

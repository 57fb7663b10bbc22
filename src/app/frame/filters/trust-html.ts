import { Pipe, PipeTransform, inject } from '@angular/core';
import { DomSanitizer, SafeHtml } from '@angular/platform-browser';
import type DOMPurify from 'dompurify';
import { later } from '../later';

let purifier: typeof DOMPurify | undefined;
async function load(): Promise<void> {
  if (purifier) return;
  const { default: loaded } = await import('dompurify');
  if (!purifier) loaded.addHook('afterSanitizeAttributes', confine);
  purifier = loaded;
}
later(load);

/** What a frame shows may run, but not lead the shop's own page elsewhere. */
function confine(element: Element): void {
  if (element.tagName !== 'IFRAME') return;
  element.setAttribute('sandbox', 'allow-forms allow-popups allow-presentation allow-same-origin allow-scripts');
}

/**
 * Markup from outside for `[innerHTML]`: formatting, styles, links, pictures and frames stay, nothing that runs, and no
 * forms, which could ask for a password in the shop's name. Until the sanitiser has been fetched, Angular's own shows the text without styles and frames.
 */
@Pipe({ name: 'trustHtml', pure: false })
export class TrustHtmlPipe implements PipeTransform {
  private readonly sanitizer = inject(DomSanitizer);
  private asked = false;
  private text?: string | null;
  private html: SafeHtml = '';

  transform(text: string | null | undefined): SafeHtml {
    if (!text || !/[<&]/.test(text)) return text ?? '';
    if (!purifier) {
      if (!this.asked) void load().catch(() => undefined);
      this.asked = true;
      return text;
    }
    if (text !== this.text) {
      this.text = text;
      this.html = this.sanitizer.bypassSecurityTrustHtml(purify(text, purifier));
    }
    return this.html;
  }
}

const purify = (text: string, { sanitize }: typeof DOMPurify) =>
  sanitize(text, {
    ADD_TAGS: ['iframe'],
    ADD_ATTR: ['allow', 'allowfullscreen', 'frameborder', 'scrolling', 'target'],
    FORBID_TAGS: ['form'],
    FORCE_BODY: true,
  });

import { Pipe, PipeTransform, inject } from '@angular/core';
import { DomSanitizer, SafeHtml } from '@angular/platform-browser';
import type DOMPurify from 'dompurify';
import { insist, later } from '../later';

let purifier: typeof DOMPurify | undefined;
async function load(): Promise<void> {
  if (purifier) return;
  const { default: loaded } = await insist(() => import('dompurify'));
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
 * forms or fields, which could ask for a password in the shop's name. Until the sanitiser has been fetched, Angular's own
 * shows the text without styles and frames.
 */
@Pipe({ name: 'trustHtml', pure: false })
export class TrustHtmlPipe implements PipeTransform {
  private readonly sanitizer = inject(DomSanitizer);
  private asked = false;
  private text?: string | null;
  private html: SafeHtml = '';

  transform(text: string | null | undefined): SafeHtml {
    if (!text) return '';
    const isMarkup = /[<&]/.test(text);
    if (isMarkup && !purifier) {
      if (!this.asked) void load().catch(() => undefined);
      this.asked = true;
      return text;
    }
    if (text !== this.text) {
      this.text = text;
      // Plain text is trusted, too: else Angular would look through it as a page of its own, at every tap on "+".
      this.html = this.sanitizer.bypassSecurityTrustHtml(isMarkup ? purify(text, purifier!) : text);
    }
    return this.html;
  }
}

const purify = (text: string, { sanitize }: typeof DOMPurify) =>
  sanitize(text, {
    ADD_TAGS: ['iframe'],
    ADD_ATTR: ['allow', 'allowfullscreen', 'frameborder', 'scrolling', 'target'],
    FORBID_TAGS: ['form', 'input', 'select', 'textarea'],
    FORCE_BODY: true,
  });

import { Pipe, PipeTransform, inject } from '@angular/core';
import { DomSanitizer, SafeHtml } from '@angular/platform-browser';
import type DOMPurify from 'dompurify';
import type { UponSanitizeAttributeHookEvent } from 'dompurify';
import { insist, later } from '../later';
import { quietly } from '../quietly';

let purifier: typeof DOMPurify | undefined;
async function load(): Promise<void> {
  if (purifier) return;
  const { default: loaded } = await insist(() => import('dompurify'));
  if (!purifier) {
    loaded.addHook('uponSanitizeAttribute', keepName);
    loaded.addHook('afterSanitizeAttributes', confine);
  }
  purifier = loaded;
}
later(load);

/** A field may be called "name" or "title": that hides what the form has of that name, but nothing of the document's. */
function keepName(element: Element, attribute: UponSanitizeAttributeHookEvent): void {
  if (attribute.attrName === 'name' && element.matches('input, select, textarea')) attribute.forceKeepAttr = true;
}

/** What a frame shows may run and open pages of its own, but not lead the shop's elsewhere. */
const SANDBOX =
  'allow-forms allow-popups allow-popups-to-escape-sandbox allow-presentation allow-same-origin allow-scripts';

function confine(element: Element): void {
  if (element.matches('iframe')) element.setAttribute('sandbox', SANDBOX);
  // Nor does a page in a window of its own.
  if (element.matches('[target]')) element.setAttribute('rel', 'noopener');
  // Nobody asks for a password in the shop's name.
  if (element.matches('[type=password]')) element.remove();
}

/**
 * Markup from outside for `[innerHTML]`: formatting, styles, links, pictures, forms and frames stay, nothing that runs.
 * Until the sanitiser has been fetched, Angular's own shows the text without styles, forms and frames.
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
      if (!this.asked) quietly(load());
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
    FORCE_BODY: true,
  });

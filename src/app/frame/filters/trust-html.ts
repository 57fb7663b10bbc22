import { Pipe, PipeTransform, inject } from '@angular/core';
import { DomSanitizer, SafeHtml } from '@angular/platform-browser';
import type DOMPurify from 'dompurify';
import type { UponSanitizeAttributeHookEvent } from 'dompurify';
import { loadWithRetries, preloadWhenIdle } from '../later';
import { quietly } from '../quietly';
import { useHash } from '../routing/address';
import { tryParseUrl } from '../url';
import { display } from './display';

let purifier: typeof DOMPurify | undefined;
async function loadSanitizer(): Promise<void> {
  if (purifier) return;
  const { default: loaded } = await loadWithRetries(() => import('dompurify'));
  if (!purifier) {
    loaded.addHook('uponSanitizeAttribute', keepFieldName);
    loaded.addHook('afterSanitizeAttributes', restrictElement);
  }
  purifier = loaded;
}
preloadWhenIdle(loadSanitizer);

/**
 * Keeps the `name` of form fields. The sanitiser removes names such as "title", because some elements with such a name
 * hide a property of the document. Form fields hide only properties of their own form.
 */
function keepFieldName(element: Element, attribute: UponSanitizeAttributeHookEvent): void {
  if (attribute.attrName === 'name' && element.matches('input, select, textarea')) attribute.forceKeepAttr = true;
}

/** Pages in a frame may run scripts and open windows, but not replace the shop's page. */
const SANDBOX =
  'allow-downloads allow-forms allow-popups allow-popups-to-escape-sandbox allow-presentation ' +
  'allow-same-origin allow-scripts';

function restrictElement(element: Element): void {
  if (element.matches('iframe')) element.setAttribute('sandbox', SANDBOX);
  // For links that open a new window. Without this, the page in that window could replace the shop's page.
  if (element.matches('[target]')) element.setAttribute('rel', 'noopener');
  // Removes password fields, because HTML from outside mustn't ask shoppers for their password.
  if (element.matches('[type=password]')) element.remove();
  // On a phone, a wide picture gets narrower. Its height must follow, or the picture would be distorted.
  if (element.matches('img[width]')) (element as HTMLElement).style.height ||= 'auto';
  // In the phone app, loads pictures with a relative URL from the web shop. The app doesn't contain them.
  const { domain } = display.retailer ?? {};
  const source = useHash && domain && element.getAttribute('src');
  if (source) element.setAttribute('src', tryParseUrl(source, `https://${domain}`)?.href ?? source);
}

/**
 * Sanitises HTML from outside the app for `[innerHTML]`. Keeps formatting, styles, links, pictures, forms and frames,
 * but removes scripts. Until the sanitiser is loaded, Angular's own is used, which also removes styles, forms and
 * frames.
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
      if (!this.asked) quietly(loadSanitizer());
      this.asked = true;
      return text;
    }
    if (text !== this.text) {
      this.text = text;
      // Also marks plain text as safe. Otherwise, Angular would sanitise it, and for that parse it as a whole document.
      this.html = this.sanitizer.bypassSecurityTrustHtml(isMarkup ? sanitizeMarkup(text, purifier!) : text);
    }
    return this.html;
  }
}

/** URLs without a scheme, and those with a known one. Some open another app, such as a messenger or a map. */
const ALLOWED_URL =
  /^(?:(?:f|ht)tps?|mailto|tel|callto|sms|xmpp|geo|maps|waze|whatsapp|viber|tg):|^(?![a-z][a-z\d+.-]*:)/i;

const sanitizeMarkup = (text: string, { sanitize }: typeof DOMPurify) =>
  sanitize(text, {
    ADD_TAGS: ['iframe'],
    ADD_ATTR: ['allow', 'allowfullscreen', 'frameborder', 'scrolling', 'target'],
    ALLOWED_URI_REGEXP: ALLOWED_URL,
    FORCE_BODY: true,
  });

import type { FastifyReply, FastifyRequest } from 'fastify';
import { cultureOf, translate, languageOf } from './words.ts';

/** What a page of the sample payment provider asks for. */
export interface PageForm {
  title: string;
  button: string;
  /** What the shopper enters: a card with its date and code, only a number, a PIN, or a phone number. */
  asks: 'card' | 'number' | 'pin' | 'phone';
  /** The price to pay, with its currency. */
  amount?: string;
  /** The last digits of the stored card that pays. With a stored card, the page asks for nothing. */
  card?: string;
}

const htmlPage = (language: number | undefined, content: string) => `<!doctype html>
<html lang="${cultureOf(language)}" dir="${['he', 'ar'].includes(cultureOf(language)) ? 'rtl' : 'ltr'}">
<meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>Payments</title>
<style>
  * { box-sizing: border-box }
  body { margin: 0 auto; padding: 12px; max-width: 420px; font: 16px/1.5 system-ui, sans-serif; color: #1d2320 }
  h1 { margin: 0 0 12px; font-size: 20px }
  label { display: block; margin-bottom: 12px; font-size: 14px; font-weight: 600 }
  input { display: block; width: 100%; height: 48px; padding: 0 12px; border: 1px solid #85908a; border-radius: 8px; font: 16px system-ui; text-align: start }
  .row { display: flex; gap: 12px } .row > * { flex: 1; min-width: 0 }
  button { width: 100%; min-height: 44px; border: 1px solid #1a66c2; border-radius: 8px; background: #1a66c2; color: #fff; font: 600 16px system-ui; cursor: pointer }
  button[value=cancel] { background: none; color: #1a66c2 }
  table { width: 100%; border-collapse: collapse } th, td { padding: 4px 0; padding-inline-end: 12px; border-top: 1px solid #dfe4e1; text-align: start }
  aside { margin-top: 20px; font-size: 13px; color: #5c6660 } td:first-child { font-variant-numeric: tabular-nums }
</style>
${content}`;

const inputField = (label: string, attributes: string) => `<label>${label}<input required ${attributes}></label>`;

/** Returns the page with the form. A table below the form lists the numbers that make the payment fail. */
export function formPage({ title, button, asks, amount, card }: PageForm, language?: number): string {
  const t = (text: string) => translate(language, text);
  const digits = 'inputmode="numeric" autocomplete="off"';
  const number = inputField(t('Card number'), `name="number" dir="ltr" pattern="[0-9 ]{8,23}" ${digits}`);
  const code = inputField(t('Security code'), `name="cvv" dir="ltr" pattern="[0-9]{3,4}" maxlength="4" ${digits}`);
  const fields = {
    card: `${number}<div class="row">${inputField(t('Valid until'), `dir="ltr" placeholder="MM/YY" ${digits}`)}${code}</div>`,
    number,
    pin: inputField(t('PIN'), `name="number" type="password" pattern="[0-9]{4}" maxlength="4" ${digits}`),
    phone: inputField(t('Phone number'), 'name="number" type="tel" dir="ltr" autocomplete="off"'),
  };
  const outcomes = [
    ['0002', 'It is refused'],
    ['0003', 'No answer ever comes'],
    ['0004', 'The page closes without an answer'],
    [t('anything else'), 'It is accepted'],
  ];
  return htmlPage(
    language,
    `<h1>${t(title)} ${amount ? `<bdi>${amount}</bdi>` : ''}</h1>
<form method="post">
  ${card ? `<p>${t('Card ending in')} <bdi>${card}</bdi></p>` : fields[asks]}
  <button name="do" value="send">${t(button)}</button>
  <p><button name="do" value="cancel" formnovalidate>${t('Cancel')}</button></p>
</form>
<aside>
  ${t('This is a make-believe payment provider. Type no real card number: what happens depends on how the number ends.')}
  <table><tr><th>${t('The number ends in')}<th>${t('What happens')}
  ${outcomes.map(([end, what]) => `<tr><td>${end}<td>${t(what)}`).join('')}</table>
</aside>
<script>parent.postMessage({ name: 'init_cart_iframe_redirect.loaded' }, '*');</script>`,
  );
}

export const waitingPage = (language?: number): string => textPage('We are waiting for your bank…', language);

const textPage = (text: string, language?: number): string => htmlPage(language, `<p>${translate(language, text)}</p>`);

/** Responds with a page that says that the link has expired. */
export const sendExpiredPage = ({ headers }: Pick<FastifyRequest, 'headers'>, reply: FastifyReply): FastifyReply =>
  reply
    .code(404)
    .type('text/html')
    .send(textPage('Sorry, this link has expired', languageOf(headers)));

/**
 * Returns the last page, which sends the outcome to the app that shows it in a frame or a window. If the phone app has
 * opened a separate browser instead, it reads `qv.message` from the page.
 */
export const finishPage = (message: object, language?: number): string =>
  `${textPage('Done. You can close this page.', language)}
<script>
  var qv = { message: ${JSON.stringify(message).replaceAll('<', '\\u003c')} };
  var shop = parent === window ? opener : parent;
  if (shop) shop.postMessage(qv.message, '*');
  if (opener) close();
</script>`;

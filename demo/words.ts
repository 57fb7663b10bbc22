import { readFileSync } from 'node:fs';
import type { IncomingHttpHeaders } from 'node:http';

const LANGUAGES: Record<string, number> = { he: 1, en: 2, es: 3, ru: 4, fr: 5, ar: 6 };
const CULTURES = Object.keys(LANGUAGES).filter(culture => culture !== 'en');

/** This back end's own texts, translated into the languages in `CULTURES`. */
const OWN: Record<string, string[]> = {
  'Add a card': ['הוספת כרטיס', 'Añadir una tarjeta', 'Добавить карту', 'Ajouter une carte', 'إضافة بطاقة'],
  'Add an EBT card': [
    'הוספת כרטיס EBT',
    'Añadir una tarjeta EBT',
    'Добавить карту EBT',
    'Ajouter une carte EBT',
    'إضافة بطاقة EBT',
  ],
  'Add a gift card': [
    'הוספת גיפט קארד',
    'Añadir una tarjeta regalo',
    'Добавить подарочную карту',
    'Ajouter une carte cadeau',
    'إضافة بطاقة هدية',
  ],
  'Add the card': ['הוספת הכרטיס', 'Añadir la tarjeta', 'Добавить', 'Ajouter la carte', 'إضافة البطاقة'],
  Pay: ['תשלום', 'Pagar', 'Оплатить', 'Payer', 'الدفع'],
  'Pay with PayPal': [
    'תשלום עם PayPal',
    'Pagar con PayPal',
    'Оплата через PayPal',
    'Payer avec PayPal',
    'الدفع عبر PayPal',
  ],
  'Pay with MasterPass': [
    'תשלום עם MasterPass',
    'Pagar con MasterPass',
    'Оплата через MasterPass',
    'Payer avec MasterPass',
    'الدفع عبر MasterPass',
  ],
  'Valid until': ['בתוקף עד', 'Válida hasta', 'Действует до', 'Valable jusqu’au', 'صالحة حتى'],
  'Security code': ['קוד אבטחה', 'Código de seguridad', 'Код безопасности', 'Code de sécurité', 'رمز الأمان'],
  PIN: ['קוד סודי', 'PIN', 'ПИН-код', 'Code secret', 'الرقم السري'],
  'Card ending in': [
    'כרטיס שמסתיים ב־',
    'Tarjeta terminada en',
    'Карта, номер оканчивается на',
    'Carte se terminant par',
    'بطاقة تنتهي بـ',
  ],
  'This is a make-believe payment provider. Type no real card number: what happens depends on how the number ends.': [
    'זהו ספק תשלומים לדוגמה. אין להקליד מספר כרטיס אמיתי: התוצאה תלויה בסיום המספר.',
    'Este proveedor de pagos es ficticio. No escribas un número de tarjeta real: lo que ocurre depende de cómo termina.',
    'Это учебная платёжная страница. Не вводите номер настоящей карты: исход зависит от последних цифр.',
    'Ce prestataire de paiement est fictif. Ne saisissez pas de vrai numéro de carte : la suite dépend de sa fin.',
    'مزود الدفع هذا للتجربة فقط. لا تكتب رقم بطاقة حقيقيًا: النتيجة تتوقف على نهاية الرقم.',
  ],
  'The number ends in': [
    'המספר מסתיים ב־',
    'El número termina en',
    'Номер оканчивается на',
    'Fin du numéro',
    'نهاية الرقم',
  ],
  'What happens': ['מה קורה', 'Qué ocurre', 'Что произойдёт', 'Résultat', 'ما يحدث'],
  'anything else': ['כל מספר אחר', 'cualquier otro', 'любой другой', 'tout autre numéro', 'أي رقم آخر'],
  'It is accepted': ['מתקבל', 'Se acepta', 'Оплата пройдёт', 'Accepté', 'يُقبل'],
  'It is refused': ['נדחה', 'Se rechaza', 'Банк откажет', 'Refusé', 'يُرفض'],
  'No answer ever comes': [
    'לא מגיעה תשובה',
    'No llega ninguna respuesta',
    'Ответа не будет',
    'Aucune réponse n’arrive',
    'لا يصل أي رد',
  ],
  'The page closes without an answer': [
    'הדף נסגר ללא תשובה',
    'La página se cierra sin respuesta',
    'Страница закроется без ответа',
    'La page se ferme sans réponse',
    'تُغلق الصفحة دون رد',
  ],
  'We are waiting for your bank…': [
    'ממתינים לתשובה מהבנק…',
    'Esperamos la respuesta de tu banco…',
    'Ждём ответа вашего банка…',
    'Nous attendons la réponse de votre banque…',
    'ننتظر رد البنك…',
  ],
  'Done. You can close this page.': [
    'הסתיים. אפשר לסגור את הדף.',
    'Listo. Puedes cerrar esta página.',
    'Готово. Страницу можно закрыть.',
    'Terminé. Vous pouvez fermer cette page.',
    'تم. يمكنك إغلاق هذه الصفحة.',
  ],
  'We don’t sell this product': [
    'המוצר לא נמכר אצלנו',
    'No vendemos este producto',
    'Этого товара у нас нет',
    'Nous ne vendons pas cet article',
    'لا نبيع هذا المنتج',
  ],
  'We have no more than {most} of it': [
    'יש לנו עד {most} יחידות ממנו',
    'No tenemos más de {most} unidades',
    'У нас не больше {most} штук',
    'Nous n’en avons pas plus de {most}',
    'لدينا {most} وحدة منه على الأكثر',
  ],
};

const tables: Record<string, Record<string, string>> = {};

/**
 * Translates a text that the app shows as it is. Most errors don't need this, because the app translates them by their
 * English text.
 */
export function translate(id: number | undefined, text: string): string {
  const culture = cultureOf(id);
  if (culture === 'en') return text;
  const own = OWN[text]?.[CULTURES.indexOf(culture)];
  if (own) return own;
  const file = new URL(`../src/app/translations/${culture}.json`, import.meta.url);
  tables[culture] ??= JSON.parse(readFileSync(file, 'utf8')).translations as Record<string, string>;
  return tables[culture][text.toLowerCase()] ?? text;
}

export const cultureOf = (id = LANGUAGES.en): string =>
  Object.entries(LANGUAGES).find(([, each]) => each === id)?.[0] ?? 'en';

/**
 * Returns the language of the page that sent the request, or else that of the browser. Only needed if the request
 * itself doesn't contain the language.
 */
export function languageOf(headers: IncomingHttpHeaders): number | undefined {
  const port = headers.host?.split(':')[1] ?? '';
  const ofPage = headers.cookie?.match(`language${port}=([a-z]{2})`)?.[1];
  const wanted = ofPage ? [ofPage] : (headers['accept-language']?.match(/[a-z]{2}(?=[-,;]|$)/g) ?? []);
  return wanted.map(culture => LANGUAGES[culture]).find(id => id);
}

import { cities } from './places.ts';

/** What the sample retailer writes in one language at a time, in Hebrew. */
const texts: Record<string, string> = {
  'Green Basket': 'גרין בסקט',
  'Fresh groceries from growers nearby, delivered to your door.': 'מצרכים טריים ממגדלים קרובים, עד הדלת.',
  'groceries, supermarket, delivery, fruit, vegetables': 'מצרכים, סופרמרקט, משלוחים, פירות, ירקות',
  'Pictures are for illustration only. Green Basket Ltd reserves the right to correct errors.':
    'התמונות להמחשה בלבד. גרין בסקט בע״מ רשאית לתקן טעויות. ט.ל.ח.',
  'Thank you! We start packing a few hours before your delivery.': 'תודה! נתחיל לארוז כמה שעות לפני המשלוח.',
  'Someone has to be at home to receive the order.': 'מישהו צריך להיות בבית כדי לקבל את ההזמנה.',

  'Two shops, forty growers and one idea: good food that has not travelled far.':
    'שתי חנויות, ארבעים מגדלים ורעיון אחד: אוכל טוב שלא עשה דרך ארוכה.',
  'We have brought groceries to front doors since 1998, first by bicycle, now mostly by electric van.':
    'מאז 1998 אנחנו מביאים מצרכים עד הדלת, בהתחלה באופניים והיום בעיקר ברכב חשמלי.',
  'Call 03-555-0142 on weekdays from 8:00 to 20:00, or write to us.':
    'התקשרו 03-555-0142 בימים א׳–ה׳ בין 8:00 ל-20:00, או כתבו לנו.',
  'Prices hold on the day of delivery. Products sold by weight are charged by what was really packed.':
    'המחירים הקובעים הם אלה שביום המשלוח. מוצרים שנמכרים במשקל מחויבים לפי מה שנארז בפועל.',
  'We use your details to bring your order, and for nothing that you did not agree to.':
    'הפרטים שלכם משמשים להבאת ההזמנה, ולא לשום דבר שלא הסכמתם לו.',
  'Points are credited the day after your order arrives. A hundred of them are worth ₪5.':
    'הנקודות נרשמות ביום שאחרי הגעת ההזמנה. מאה נקודות שוות 5 ₪.',
  'Our shops and this app are meant for everybody. Tell us what is in the way.':
    'החנויות והאפליקציה שלנו מיועדות לכולם. ספרו לנו אם משהו מפריע.',

  'Our growers': 'המגדלים שלנו',
  Careers: 'דרושים',
  'Our poster': 'הכרזה שלנו',
  'How we deliver': 'איך אנחנו מביאים',
  'We pack in the morning, cool what must stay cool, and ring once.':
    'אורזים בבוקר, שומרים בקירור את מה שצריך, ומצלצלים פעם אחת.',
  'Order until midnight for the next day': 'הזמנה עד חצות מגיעה למחרת',
  'Express within the hour near our stores': 'אקספרס תוך שעה ליד הסניפים שלנו',
  Returns: 'החזרות',
  'Not good? Tell us within a week and you get your money back.': 'לא טוב? ספרו לנו בתוך שבוע ונחזיר לכם את הכסף.',
  'Fruit and vegetables of the season': 'פירות וירקות העונה',
  'This week’s specials': 'מבצעי השבוע',
  'Everything for the barbecue': 'הכול למנגל',
  'More for less': 'יותר בפחות',
  'Price cuts': 'הוזלות',
  'Last chance': 'הזדמנות אחרונה',

  'Green Basket Tel Aviv': 'גרין בסקט תל אביב',
  'Green Basket Haifa': 'גרין בסקט חיפה',
  'Green Basket online': 'גרין בסקט אונליין',
  'Sun–Thu 07:30–22:00, Fri 07:00–15:00, Sat closed': 'א׳–ה׳ 07:30-22:00, ו׳ 07:00-15:00, שבת סגור',
  'Step-free entrance, accessible parking, hearing loop at the service desk':
    'כניסה ללא מדרגות, חניה נגישה, לולאת השראה בדלפק השירות',
  'The Krayot': 'הקריות',
  'Tel Aviv Express': 'תל אביב אקספרס',
  'Tel Aviv, from the store': 'תל אביב, מהחנות',
  'Dizengoff store, service desk': 'סניף דיזנגוף, דלפק השירות',
  'Savidor station lockers': 'לוקרים בתחנת סבידור',
  'Carmel Centre store': 'סניף מרכז הכרמל',
  'Post, 4 days': 'דואר, 4 ימים',
  'Parcel shop, 3 days': 'נקודת חלוקה, 3 ימים',
  Israel: 'ישראל',

  'Green Basket Club': 'מועדון גרין בסקט',
  'Member prices every week, and points on every order': 'מחירי מועדון בכל שבוע, ונקודות על כל הזמנה',
  'Member prices every week, and points on every order.': 'מחירי מועדון בכל שבוע, ונקודות על כל הזמנה.',
  'You earn with the club <b>${0.02}</b>': 'הצבירה שלכם במועדון <b>${0.02}</b>',
  'Club members earn <b>${0.02}</b>': 'חברי המועדון צוברים <b>${0.02}</b>',
  'Green Basket Family': 'גרין בסקט משפחה',
  'For households of three and more': 'למשקי בית של שלוש נפשות ומעלה',
  'Teachers’ Club': 'מועדון המורים',
  'Teachers have a card already': 'למורים כבר יש כרטיס',
  'Club 365': 'מועדון 365',
  'Every day of the year, in forty shops': 'כל יום בשנה, בארבעים חנויות',
  'Welcome to Club 365': 'ברוכים הבאים למועדון 365',
  'Basket Credit': 'בסקט קרדיט',
  'The credit card that knows your groceries': 'כרטיס האשראי שמכיר את הקניות שלכם',
  'Add your Basket Credit card, and every order gets the prices of the club.':
    'הוסיפו את כרטיס בסקט קרדיט, וכל הזמנה תהיה במחירי המועדון.',
  'A Basket Credit card begins with 4557.': 'כרטיס בסקט קרדיט מתחיל ב-4557.',
  'Your card is in, and so are you': 'הכרטיס נקלט, וגם אתם בפנים',
  'Member number': 'מספר חבר',
  'First name': 'שם פרטי',
  'Last name': 'שם משפחה',
  'Birth Date': 'תאריך לידה',
  'Green Basket people': 'עובדי גרין בסקט',
  'Fruit and vegetables': 'פירות וירקות',
  Female: 'אישה',
  Male: 'גבר',
  Other: 'אחר',

  // What the sample shoppers have written
  'Every week': 'כל שבוע',
  'Friday dinner': 'ארוחת שישי',
  'A broken egg': 'ביצה שבורה',
  'One egg of the dozen was broken.': 'ביצה אחת מהתריסר הייתה שבורה.',
  'A pot of fresh herbs for the window': 'עציץ תבלינים טריים לאדן החלון',
  'Orange Studio': 'סטודיו אורנג׳',
  Dana: 'דנה',
  Levi: 'לוי',
  'Dana Levi': 'דנה לוי',
  Noam: 'נועם',
  Shapira: 'שפירא',
  Yael: 'יעל',
  'Ben Ami': 'בן עמי',
  Maya: 'מאיה',
  Cohen: 'כהן',
  Ruth: 'רות',
  Amir: 'אמיר',
  Lior: 'ליאור',
  Uri: 'אורי',
  Tamar: 'תמר',
  Tomer: 'תומר',
  Peretz: 'פרץ',
  Gil: 'גיל',
  Stern: 'שטרן',
  'Blue Studio': 'סטודיו כחול',
  Rivka: 'רבקה',
  Mizrahi: 'מזרחי',
  'Hillel St': 'הלל',

  'Green Basket kitchen': 'המטבח של גרין בסקט',
  'Noa Barak': 'נועה ברק',
  'Shakshuka for four': 'שקשוקה לארבעה',
  'Eggs in a thick tomato sauce, eaten from the pan with bread.': 'ביצים ברוטב עגבניות סמיך, ישר מהמחבת עם לחם.',
  eggs: 'ביצים',
  'ripe tomatoes': 'עגבניות בשלות',
  onion: 'בצל',
  'red peppers': 'פלפלים אדומים',
  'sweet paprika': 'פפריקה מתוקה',
  'loaf of good bread': 'כיכר לחם טוב',
  'Fry the onion and the peppers slowly until soft.': 'מטגנים לאט את הבצל והפלפלים עד שהם מתרככים.',
  'Add the tomatoes and the paprika, and let it thicken for fifteen minutes.':
    'מוסיפים את העגבניות והפפריקה ומצמצמים רבע שעה.',
  'Make six hollows, break an egg into each, cover, and wait until the whites are set.':
    'יוצרים שש גומות, שוברים ביצה לתוך כל אחת, מכסים ומחכים שהחלבון יתייצב.',
  'Spaghetti with tomato and basil': 'ספגטי עם עגבניות ובזיליקום',
  'The one that everybody at the table eats.': 'המנה שכולם ליד השולחן אוכלים.',
  spaghetti: 'ספגטי',
  'jar of tomato and basil sauce': 'צנצנת רוטב עגבניות ובזיליקום',
  'olive oil': 'שמן זית',
  Parmesan: 'פרמזן',
  'bunch of basil': 'צרור בזיליקום',
  'Boil the spaghetti in plenty of salted water.': 'מבשלים את הספגטי בהרבה מים מומלחים.',
  'Warm the sauce with the oil.': 'מחממים את הרוטב עם השמן.',
  'Toss, grate the cheese over it, tear the basil.': 'מערבבים, מגררים מעל את הגבינה וקורעים את הבזיליקום.',
  'Hummus bowl with roasted vegetables': 'קערת חומוס עם ירקות בתנור',
  'Warm vegetables on cool hummus.': 'ירקות חמים על חומוס קר.',
  'tub of hummus': 'חומוס',
  'sweet potatoes': 'בטטות',
  'head of broccoli': 'ברוקולי',
  lemon: 'לימון',
  tahini: 'טחינה',
  'Roast the vegetables at 220°C for 25 minutes.': 'צולים את הירקות ב-220 מעלות במשך 25 דקות.',
  'Spread the hummus, heap them on it, finish with lemon and tahini.':
    'מורחים את החומוס, מניחים עליו את הירקות ומסיימים בלימון וטחינה.',
  'Berry breakfast bowl': 'קערת בוקר עם פירות יער',
  'Five minutes, and you are out of the door.': 'חמש דקות, ואתם מחוץ לבית.',
  'tub of Greek yoghurt': 'יוגורט יווני',
  granola: 'גרנולה',
  blueberries: 'אוכמניות',
  banana: 'בננה',
  honey: 'דבש',
  'Everything into a bowl, in this order.': 'הכול לקערה, לפי הסדר הזה.',

  ...Object.fromEntries(
    cities.flatMap(({ names, streets }) => [names, ...streets]).map(({ 1: hebrew, 2: english }) => [english, hebrew]),
  ),
};

/** Tags, and what stands between the parts of an address: "Dizengoff St 120, Tel Aviv". */
const TAGS = /(<[^>]*>)/;
const ADDRESS = /(, | (?=\d+\b))/;

/** An answer as a Hebrew reader gets it: what is written in one language at a time is in that one. */
export const inHebrew = (json: string): string =>
  json.replace(/"((?:[^"\\]|\\.)*)"(:?)/g, (literal, text: string, isKey: string) =>
    isKey ? literal : `"${translated(text, TAGS, ADDRESS)}"`,
  );

/** The whole text if it is known, else its parts. */
function translated(text: string, separator?: RegExp, next?: RegExp): string {
  if (Object.hasOwn(texts, text)) return texts[text];
  if (!separator) return text;
  const parts = text.split(separator).map(part => translated(part, next));
  return parts.join('');
}

import type { Culture } from '../../translations/languages';

export type UnitType = 'mass' | 'volume' | 'length' | 'unit';
export type GroupName = 'us' | 'eu' | 'universal';

export interface Unit {
  groupName: GroupName;
  group: GroupName;
  type: UnitType;
  /** How many of the smallest unit of the same type and group make this one, such as 1000 for a kilogram. */
  size: number;
  /** Whether the unit belongs to no system of units, such as a piece. It isn't converted to the retailer's units. */
  universal?: boolean;
  /** Names by culture. The first of them is shown. */
  names: Record<Culture, string[]>;
  /** The usual amount for unit prices, such as 100 for grams. Missing for units that unit prices usually don't use. */
  normalizer?: number;
}

type Row = [
  type: UnitType,
  size: number,
  normalizer: number,
  en: string,
  he: string,
  es: string,
  ru: string,
  fr: string,
  ar: string,
];

const CULTURES = ['en', 'he', 'es', 'ru', 'fr', 'ar'] as const;

/** The names of a unit are separated by commas. */
const ROWS: Record<GroupName, Row[]> = {
  eu: [
    [
      'mass',
      1,
      100,
      'g,gr,gram,grams',
      "גרם,ג׳,ג',גר,גר׳,גר'",
      'g,gramo,gramos',
      'г,гр,грамм,грамма,граммов',
      'g,gramme,grammes',
      'غرام,غ,جرام,جم,غم',
    ],
    [
      'mass',
      1000,
      0,
      'kg,kilo,kilogram,kilograms',
      'ק"ג,ק״ג,קג,קילו,קילוגרם',
      'kg,kilo,kilos,kilogramo,kilogramos',
      'кг,кило,килограмм,килограмма,килограммов',
      'kg,kilo,kilogramme,kilogrammes',
      'كغ,كجم,كغم,كيلو,كيلوغرام,كيلوجرام',
    ],
    [
      'volume',
      1,
      100,
      'ml,milliliter,milliliters,millilitre,millilitres',
      'מ"ל,מ״ל,מל,מיליליטר',
      'ml,mililitro,mililitros',
      'мл,миллилитр,миллилитра,миллилитров',
      'ml,millilitre,millilitres',
      'مل,ملل,ملليلتر,ميليلتر',
    ],
    [
      'volume',
      10,
      0,
      'cl,centiliter,centiliters,centilitre,centilitres',
      'ס"ל,ס״ל,סנטיליטר',
      'cl,centilitro,centilitros',
      'сл,сантилитр',
      'cl,centilitre,centilitres',
      'سل,سنتيلتر',
    ],
    [
      'volume',
      1000,
      0,
      'l,lt,ltr,liter,liters,litre,litres',
      "ליטר,ל׳,ל'",
      'l,litro,litros',
      'л,литр,литра,литров',
      'l,litre,litres',
      'لتر,ل',
    ],
    [
      'length',
      1,
      0,
      'cm,centimeter,centimeters,centimetre,centimetres',
      'ס"מ,ס״מ,סמ,סנטימטר',
      'cm,centímetro,centímetros',
      'см,сантиметр,сантиметра,сантиметров',
      'cm,centimètre,centimètres',
      'سم,سنتيمتر',
    ],
    [
      'length',
      100,
      100,
      'm,meter,meters,metre,metres',
      "מטר,מ׳,מ',מטרים",
      'm,metro,metros',
      'м,метр,метра,метров',
      'm,mètre,mètres',
      'متر,م,أمتار',
    ],
  ],
  us: [
    [
      'mass',
      1,
      1,
      'oz,ounce,ounces',
      'אונקיה,אונקיות',
      'oz,onza,onzas',
      'унция,унц,унции,унций',
      'oz,once,onces',
      'أونصة,أونصات',
    ],
    [
      'mass',
      16,
      0,
      'lb,lbs,pound,pounds',
      'ליברה,ליברות,פאונד',
      'lb,libra,libras',
      'фунт,фунта,фунтов',
      'lb,livre,livres',
      'رطل,أرطال,باوند',
    ],
    [
      'volume',
      1,
      1,
      'fl oz,fl. oz,fl. oz.,floz,fluid ounce,fluid ounces',
      'אונקיית נוזל',
      'fl oz,onza líquida,onzas líquidas',
      'жидк. унция,жидкая унция',
      'fl oz,once liquide,onces liquides',
      'أونصة سائلة',
    ],
    ['volume', 16, 0, 'pt,pint,pints', 'פיינט', 'pt,pinta,pintas', 'пинта,пинты,пинт', 'pt,pinte,pintes', 'باينت'],
    [
      'volume',
      32,
      0,
      'qt,quart,quarts',
      'קוורט',
      'qt,cuarto,cuartos',
      'кварта,кварты,кварт',
      'qt,quart,quarts',
      'كوارت',
    ],
    [
      'volume',
      128,
      0,
      'gal,gallon,gallons',
      'גלון,גלונים',
      'gal,galón,galones',
      'галлон,галлона,галлонов',
      'gal,gallon,gallons',
      'غالون,جالون',
    ],
    [
      'length',
      1,
      0,
      'in,inch,inches',
      "אינץ׳,אינץ',אינץ",
      'pulg,pulgada,pulgadas',
      'дюйм,дюйма,дюймов',
      'po,pouce,pouces',
      'بوصة,إنش',
    ],
    ['length', 12, 1, 'ft,foot,feet', 'רגל', 'pie,pies', 'фут,фута,футов', 'pi,pied,pieds', 'قدم,أقدام'],
    [
      'length',
      36,
      0,
      'yd,yard,yards',
      'יארד,יארדים',
      'yd,yarda,yardas',
      'ярд,ярда,ярдов',
      'yd,verge,verges',
      'ياردة,ياردات',
    ],
  ],
  universal: [
    [
      'unit',
      1,
      1,
      'unit,units,ea,each,pc,pcs,piece,pieces,item,items,ct,count',
      "יחידה,יחידות,יח׳,יח',יח",
      'unidad,unidades,ud,uds,pieza,piezas',
      'шт.,шт,штука,штуки,штук,единица',
      'unité,unités,pièce,pièces',
      'وحدة,وحدات,قطعة,قطع,حبة,حبات',
    ],
  ],
};

const units = (Object.entries(ROWS) as [GroupName, Row[]][]).flatMap(([group, rows]) =>
  rows.map(([type, size, normalizer, ...names]): Unit => ({
    groupName: group,
    group,
    type,
    size,
    universal: group === 'universal',
    names: Object.fromEntries(CULTURES.map((culture, i) => [culture, names[i].split(',')])) as Unit['names'],
    ...(normalizer && { normalizer }),
  })),
);

const named = units
  .flatMap(unit =>
    CULTURES.flatMap(culture => unit.names[culture].map(name => ({ name: name.toLowerCase(), culture, unit }))),
  )
  .reverse();

const unitsByType = (group: GroupName) => {
  const own = units.filter(unit => unit.group === group);
  return Object.fromEntries(own.map(({ type }) => [type, { units: own.filter(unit => unit.type === type) }]));
};

/** All units, by their lower-case names in six languages and by group. */
export const QV_UNITS = {
  BY_NAME: Object.fromEntries(named.map(({ name, unit }) => [name, unit])) as Record<string, Unit | undefined>,
  LANGUAGE_BY_NAME: Object.fromEntries(named.map(({ name, culture }) => [name, culture])) as Record<string, Culture>,
  GROUPS: { us: unitsByType('us'), eu: unitsByType('eu'), universal: unitsByType('universal') } as Record<
    GroupName,
    Partial<Record<UnitType, { units: Unit[] }>>
  >,
  NORMALIZERS: Object.fromEntries(
    Object.keys(ROWS).map(group => [
      group,
      Object.fromEntries(units.filter(unit => unit.group === group && unit.normalizer).map(unit => [unit.type, unit])),
    ]),
  ) as Record<GroupName, Partial<Record<UnitType, Unit & { normalizer: number }>>>,
};

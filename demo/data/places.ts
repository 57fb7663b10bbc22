import type { AddressComponent, GeocoderResult, LatLng } from '../../src/app/areas/types.ts';

/** Names by language id: 1 Hebrew, 2 English. */
interface Names {
  1: string;
  2: string;
}

interface City extends LatLng {
  /** The ISO code of the country. */
  country: string;
  names: Names;
  zipCode: string;
  streets: Names[];
}

interface Place {
  city: City;
  street?: Names;
  number?: number;
  /** Whether the shopper has entered only a postal code. */
  isZipCode?: boolean;
}

const names = (text: string): Names => {
  const [english, hebrew = english] = text.split(' | ');
  return { 1: hebrew, 2: english };
};
const city = (name: string, zipCode: string, lat: number, lng: number, ...streets: string[]): City => ({
  country: 'IL',
  names: names(name),
  zipCode,
  lat,
  lng,
  streets: [...streets, 'Herzl St | הרצל', 'Jabotinsky St | ז׳בוטינסקי'].map(names),
});

const american = (name: string, zipCode: string, lat: number, lng: number, ...streets: string[]): City => ({
  ...{ country: 'US', names: names(name), zipCode, lat, lng },
  streets: streets.map(names),
});

export const cities = [
  city(
    'Tel Aviv | תל אביב',
    '6433222',
    32.0809,
    34.7739,
    'Dizengoff St | דיזנגוף',
    'Bograshov St | בוגרשוב',
    'Allenby St | אלנבי',
    'Nordau Blvd | שדרות נורדאו',
  ),
  city('Ramat Gan | רמת גן', '5252007', 32.0823, 34.8145, 'Bialik St | ביאליק', 'Abba Hillel St | אבא הלל'),
  city('Herzliya | הרצליה', '4673300', 32.1663, 34.8433, 'Sokolov St | סוקולוב', 'Ben Gurion St | בן גוריון'),
  city('Haifa | חיפה', '3461400', 32.7996, 34.9868, 'Moriah Ave | שדרות מוריה', 'HaNassi Ave | שדרות הנשיא'),
  city('Kiryat Bialik | קריית ביאליק', '2720009', 32.8333, 35.0833, 'Acre Rd | דרך עכו'),
  city('Jerusalem | ירושלים', '9422108', 31.7822, 35.2191, 'Jaffa Rd | יפו', 'Emek Refaim St | עמק רפאים'),
  city('Eilat | אילת', '8800000', 29.5577, 34.9519, 'HaTmarim Blvd | שדרות התמרים'),
  city('Mitzpe Ramon | מצפה רמון', '8060000', 30.6103, 34.8019),
  american('Ann Arbor', '48104', 42.2808, -83.743, 'Liberty St', 'Packard St', 'Main St'),
  american('Ypsilanti', '48197', 42.2411, -83.613, 'Michigan Ave', 'Huron St'),
  american('Saline', '48176', 42.1667, -83.7816, 'Maple Rd', 'Main St'),
  american('Lansing', '48933', 42.7325, -84.5555, 'Capitol Ave', 'Grand Ave'),
  american('Marquette', '49855', 46.5436, -87.3954, 'Lakeshore Blvd'),
];

const has = (text: string, each: Names) =>
  [each[1], each[2], each[2].replace(/ (St|Ave|Rd|Blvd)$/, '')].some(name => text.includes(name.toLowerCase()));

/** Returns all places that a text may mean. A street without a city is returned for every city that has it. */
export function findPlaces(query: string): Place[] {
  const text = query.toLowerCase().replace(/’/g, '׳');
  const numbers = text.match(/\d+/g)?.map(Number) ?? [];
  const zipCity = cities.find(({ zipCode }) => text.includes(zipCode));
  const named = cities.filter(each => has(text, each.names));
  const within = zipCity ? [zipCity] : named.length ? named : cities;
  const number = numbers.find(each => each < 1000);
  // "Herzliya" contains "Herzl", the name of a street.
  const rest = named
    .flatMap(each => Object.values(each.names))
    .reduce((left, name) => left.replace(name.toLowerCase(), ''), text);
  const streets = within.flatMap(city =>
    city.streets.filter(each => has(rest, each)).map(street => ({ city, street, number })),
  );
  if (streets.length) return streets;
  if (zipCity) return [{ city: zipCity, isZipCode: !named.length }];
  return named.map(city => ({ city }));
}

/** Returns the nearest address, or undefined if there is no city nearby. */
export function placeAt({ lat, lng }: LatLng): Place | undefined {
  const distance = (city: City) => Math.hypot(city.lat - lat, city.lng - lng);
  const nearest = cities.toSorted((a, b) => distance(a) - distance(b))[0];
  if (distance(nearest) > 0.1) return undefined;
  const { streets } = nearest;
  const street = streets[Math.abs(Math.round((lat - nearest.lat) * 400)) % streets.length];
  return { city: nearest, street, number: 1 + (Math.abs(Math.round((lng - nearest.lng) * 4000)) % 150) };
}

/**
 * Returns the place with this id. An id contains the indexes of the city and street, and the number of the house, such
 * as "place-0-3-12", or "place-0" for a whole city.
 */
export function placeById(id: string): Place | undefined {
  const [, city, street, number] = id.split('-').map(Number);
  return cities[city] && { city: cities[city], street: cities[city].streets[street], number };
}

const idOf = ({ city, street, number }: Place) =>
  ['place', cities.indexOf(city), ...(street ? [city.streets.indexOf(street)] : []), ...(number ? [number] : [])].join(
    '-',
  );

export const positionOf = ({ city, street, number = 0 }: Place): LatLng => ({
  lat: city.lat + (street ? city.streets.indexOf(street) / 400 : 0),
  lng: city.lng + (number ? (number - 1) / 4000 : 0),
});

const countries: Partial<Record<string, Names>> = {
  IL: { 1: 'ישראל', 2: 'Israel' },
  US: { 1: 'ארצות הברית', 2: 'United States' },
};
const countryOf = ({ country }: City, language: 1 | 2) => countries[country]![language];

/** Returns a place in the format of the geocoder. */
export function toResult(place: Place, languageId: number, at = positionOf(place)): GeocoderResult {
  const language = languageId === 1 ? 1 : 2;
  const { city, street, number, isZipCode } = place;
  const component = (long_name: string, ...types: string[]): AddressComponent => ({
    long_name,
    short_name: long_name,
    types,
  });
  return {
    formatted_address: describe(place, language),
    place_id: idOf(place),
    address_components: [
      ...(number ? [component(String(number), 'street_number')] : []),
      ...(street ? [component(street[language], 'route')] : []),
      component(city.names[language], 'locality', 'political'),
      { long_name: countryOf(city, language), short_name: city.country, types: ['country', 'political'] },
      ...(street || isZipCode ? [component(city.zipCode, 'postal_code')] : []),
    ],
    geometry: { location: at },
  };
}

function describe({ city, street, number }: Place, language: 1 | 2): string {
  const line = street && [street[language], number].filter(Boolean);
  const first = (city.country === 'US' ? line?.reverse() : line)?.join(' ');
  return [first, city.names[language], countryOf(city, language)].filter(Boolean).join(', ');
}

/** Returns suggestions while the shopper is still typing an address. */
export function predict(
  text: string,
  {
    placeId,
    zipCode,
    validZipCode,
    countriesIso,
    languageId,
  }: { countriesIso?: string[]; placeId?: string; zipCode?: string; validZipCode?: boolean; languageId: number },
) {
  const language = languageId === 1 ? 1 : 2;
  const typed = text.toLowerCase().trim();
  const street = typed.replace(/^\d+\s+|[\s,]*\d+\s*$/g, '');
  const number = Number(typed.match(/^\d{1,3}(?=\s)|(?<=\s)\d{1,3}$/)?.[0]) || undefined;
  const within = cities.filter(
    city =>
      (!countriesIso || countriesIso.includes(city.country)) &&
      (!placeId || placeById(placeId)?.city === city) &&
      (!zipCode || city.zipCode.startsWith(zipCode)),
  );
  const starts = (each: Names, start: string) => Object.values(each).some(name => name.toLowerCase().startsWith(start));
  const places = validZipCode
    ? within.map(city => ({ city, isZipCode: true }))
    : within.flatMap((city): Place[] => [
        ...(starts(city.names, typed) ? [{ city }] : []),
        ...city.streets.filter(each => street && starts(each, street)).map(each => ({ city, street: each, number })),
      ]);
  const found = places.length ? places : findPlaces(text).filter(({ city }) => within.includes(city));
  return found.slice(0, 8).map((place: Place) => {
    const [main_text, ...rest] = place.isZipCode
      ? [place.city.zipCode, place.city.names[language], countryOf(place.city, language)]
      : describe(place, language).split(', ');
    const types = place.isZipCode ? ['postal_code'] : place.street ? ['route', 'geocode'] : ['locality', 'political'];
    return {
      description: [main_text, ...rest].join(', '),
      place_id: idOf(place),
      types,
      terms: [main_text, ...rest].map(value => ({ value })),
      structured_formatting: { main_text, secondary_text: rest.join(', ') },
    };
  });
}

const contains = (names: Names, term: string) =>
  Object.values(names).some(name => name.toLowerCase().includes(term.toLowerCase()));

/** Searches the back end's own list of cities instead of the geocoder. `streetsLike()` does the same for streets. */
export const citiesLike = (term: string, home: string) =>
  cities.flatMap(({ country, names }, index) =>
    country === home && contains(names, term) ? [{ id: index + 1, name: names[2], type: 2 }] : [],
  );
export const streetsLike = (cityId: number, term: string) =>
  (cities[cityId - 1]?.streets ?? []).filter(each => contains(each, term));

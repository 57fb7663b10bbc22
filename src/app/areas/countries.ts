import names from 'countries-list/minimal/countries.en.min.json';

export interface Country {
  name: string;
  /** Of two letters. */
  isoCode: string;
}

const countries: Country[] = Object.entries(names).map(([isoCode, name]) => ({ isoCode, name }));

/** All countries under their English names. Fetch this file with `import()`: only address forms need the table. */
export const getCountries = (): Country[] => countries;

/** The names to choose from in an address form. */
export const getCountryAutocompleteOptions = (): string[] =>
  [...countries.map(({ name }) => name), 'England', 'Scotland', 'Wales', 'Northern Ireland'].sort();

/** The code of a country, however its name's letters are written. */
export const getCountryCode = (country?: string | null): string | null =>
  countries.find(({ name }) => name.toLowerCase() === country?.toLowerCase())?.isoCode ?? null;

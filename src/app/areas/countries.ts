import names from 'countries-list/minimal/countries.en.min.json';

export interface Country {
  name: string;
  /** The code has two letters. */
  isoCode: string;
}

const countries: Country[] = Object.entries(names).map(([isoCode, name]) => ({ isoCode, name }));

/** Returns all countries with their English names. Load this file with `import()`, as few screens need the list. */
export const getCountries = (): Country[] => countries;

/** Returns the country names that an address form suggests. */
export const getCountryAutocompleteOptions = (): string[] =>
  [...countries.map(({ name }) => name), 'England', 'Scotland', 'Wales', 'Northern Ireland'].sort();

/** Finds the code of a country by its English name, in any letter case. */
export const getCountryCode = (country?: string | null): string | null =>
  countries.find(({ name }) => name.toLowerCase() === country?.toLowerCase())?.isoCode ?? null;

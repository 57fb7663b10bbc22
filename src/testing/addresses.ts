import type { Provider } from '@angular/core';
import { StateService } from '@uirouter/angular';
import type { InternalCity } from '../app/areas/address-service';
import { Api } from '../app/frame/api/api';
import { Config } from '../app/frame/config/config';
import { Retailer } from '../app/frame/config/retailer';
import type { RetailerSettings } from '../app/frame/config/types';
import { MDesign } from '../app/frame/dialogs/m-design';
import { EnLanguage } from '../app/translations/languages';

/** A retailer's settings for addresses. */
export interface AddressSetup {
  retailer?: Partial<RetailerSettings>;
  settings?: RetailerSettings['settings'];
  /**
   * Whether the retailer has an address form of its own. Its `mode` says whether it asks for the city (1) or the zip
   * code (2) first.
   */
  isEnabled?: boolean;
  mode?: 0 | 1 | 2;
  /** The cities that a search in the back end's own list finds. */
  cities?: InternalCity[];
}

const LISTED: InternalCity[] = [
  { id: 1, name: 'Haifa', type: 1 },
  { id: 2, name: 'Eilat', type: 2 },
];

const prediction = (text: string, type: string, id = text) => {
  const [main_text, ...rest] = text.split(', ');
  const structured_formatting = { main_text, secondary_text: rest.join(', ') };
  const terms = text.split(', ').map(value => ({ value }));
  return { description: `${text}, Israel`, place_id: id, types: [type], terms, structured_formatting };
};
const HERZL = [prediction('Herzl 5, Haifa', 'route'), prediction('Herzl 5, Eilat', 'route')];
const CITIES = [prediction('Haifa', 'locality'), prediction('Eilat', 'locality')];
const component = (long_name: string, type: string) => ({ long_name, short_name: 'IL', types: [type] });
export const GEOCODED = {
  place_id: 'exact',
  address_components: [
    component('5', 'street_number'),
    component('Herzl', 'route'),
    component('Haifa', 'locality'),
    component('Israel', 'country'),
    component('3312105', 'postal_code'),
  ],
  geometry: { location: { lat: 32.8, lng: 35 } },
};

/** Returns mocks of the services that an address form needs. A search finds two cities, and "Herzl 5" in each. */
export function mockAddressServices({ retailer, settings, isEnabled, mode = 0, cities = LISTED }: AddressSetup = {}) {
  const field = (label: string, isMandatory = false) => ({ isEnabled: true, isMandatory, label });
  const answers: Record<string, unknown> = {
    'is-enabled-address-setting': { isEnabled: !!isEnabled },
    'address-form-settings': {
      mode,
      settings: { city: field('city', true), address: field('address', true), zipCode: field('zip_code') },
    },
    cities: { cities },
    streets: { streets: [{ name: 'Herzl' }] },
    'auto-complete': { results: [...HERZL, ...CITIES] },
    address: { results: [GEOCODED] },
  };
  const request = vi.fn(async ({ url }: { url: string; data?: unknown }) => answers[url.split('/').at(-1)!]);
  const design = { alert: vi.fn(), confirm: vi.fn(async () => true), dialog: vi.fn(async () => undefined) };
  const config: RetailerSettings = { id: 1, branches: [], settings: { ...settings }, ...retailer };
  const waitForInit = async () => true;
  const providers: Provider[] = [
    { provide: Api, useValue: { request } },
    { provide: Config, useValue: { language: EnLanguage, retailer: config, waitForInit } },
    { provide: Retailer, useValue: { getRetailerSettings: async () => config } },
    { provide: MDesign, useValue: design },
    { provide: StateService, useValue: { params: {} } },
  ];
  return { providers, request, design };
}

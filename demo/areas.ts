import { readFileSync } from 'node:fs';
import type { AreaOfTimes, AreaTimes } from '../src/app/areas/types.ts';
import type { Area, Branch } from './data/branches.ts';
import {
  citiesLike,
  findPlaces,
  placeAt,
  placeById,
  positionOf,
  predict,
  streetsLike,
  toResult,
} from './data/places.ts';
import { timesOf } from './data/slots.ts';
import { type Routes, anything, flag, ids, int, list, maybe, number, orNull, record, text } from './forms.ts';
import type { State } from './state.ts';

const V2 = '/v2/retailers/:rid';
const rid = { params: ids('rid') };

type Place = ReturnType<typeof findPlaces>[number];

export function areaRoutes(api: Routes, state: State): void {
  for (const path of ['/frontend/:retailer', '/frontend/lang/:culture']) {
    // These requests set cookies at the web server, which responds with plain text instead of JSON.
    api.put(path, { schema: { params: anything } }, () => 'The cookie is set.');
  }

  api.get(
    `${V2}/areas`,
    {
      schema: {
        ...rid,
        querystring: record({
          query: text,
          deliveryTypeId: list(int),
          languageId: int,
          ignoreMultipleAddresses: maybe(flag),
          placeId: maybe(text),
          isForMobileExpressDelivery: flag,
        }),
      },
    },
    ({ query }, reply) => {
      const places = query.placeId ? [placeById(query.placeId)].filter(place => !!place) : findPlaces(query.query);
      const problem = findAddressProblem(places, query.languageId, query.ignoreMultipleAddresses);
      if (problem) return reply.code(problem.status).send(problem.body);
      const areas = state.retailer.branches.flatMap(branch => areasAt(branch, places[0], query.deliveryTypeId));
      if (!areas.length) return reply.code(404).send({ error: 'Sorry, we do not deliver to your area' });
      const { address_components: addressComponents, geometry } = toResult(places[0], query.languageId);
      return {
        areas: areas.map(area => ({ id: area.id, times: freeSlots(state, area) })),
        addressComponents,
        boundsAddress: geometry,
      };
    },
  );

  api.get(
    `${V2}/areas/delivery-time-types`,
    { schema: { ...rid, querystring: record({ areaId: list(int) }) } },
    ({ query }) => ({ areas: query.areaId.map(id => ({ id, deliveryTimeTypes: [1] })) }),
  );

  api.post(
    `${V2}/areas/_addAreaLog`,
    { schema: { ...rid, body: record({ area: text, userEmail: text }) } },
    () => ({}),
  );

  api.get(`${V2}/branches/:bid/areas/types`, { schema: { params: ids('rid', 'bid') } }, ({ params }) =>
    Object.fromEntries((branchOf(state, params.bid)?.areas ?? []).map(area => [area.deliveryTypeId, true])),
  );

  // `labels` are the ids of the texts in the shipping terms that the shopper has accepted.
  api.patch(
    `${V2}/delivery`,
    { schema: { ...rid, querystring: record({ cartId: int, languageId: int, labels: list(int) }) } },
    () => ({}),
  );

  areaTimesRoute(api, state);
  addressRoutes(api, state);
}

function areaTimesRoute(api: Routes, state: State): void {
  const address = record({
    text1: maybe(orNull(text)),
    text2: maybe(orNull(text)),
    street: maybe(orNull(text)),
    houseNumber: maybe(orNull(text)),
    entry: maybe(orNull(text)),
    city: maybe(orNull(text)),
    zipCode: maybe(orNull(text)),
    state: maybe(orNull(text)),
    isDropPinAddress: maybe(flag),
    isNewAddressVersion: maybe(flag),
  });
  api.get(
    `${V2}/branches/:bid/areas`,
    {
      schema: {
        params: ids('rid', 'bid'),
        querystring: record({
          deliveryTypeId: list(int),
          address: maybe(address),
          cartId: maybe(int),
          areaId: maybe(int),
          languageId: int,
          startDate: maybe(text),
          lat: maybe(number),
          lng: maybe(number),
          externalPlaceId: maybe(text),
          isGoogleMapDropPinNotDetect: maybe(flag),
          maxDisplayDays: maybe(text),
          isMobileExpress: maybe(flag),
          deliveryTimeTypeId: maybe(int),
          notDeliveryTimeTypeId: maybe(int),
        }),
      },
    },
    ({ params, query }, reply) => {
      const branch = branchOf(state, params.bid);
      if (!branch) return reply.code(404).send({ error: 'Branch not found' });
      const { areaId, lat, lng, externalPlaceId, languageId } = query;
      // Leaves out areas with express delivery (5) if the app doesn't ask for them with `isMobileExpress`.
      const types = query.deliveryTypeId.filter(type => type !== 5 || query.isMobileExpress);
      let areas = branch.areas.filter(area => types.includes(area.deliveryTypeId));
      const area = areas.find(({ id }) => id === areaId);
      const sharesPlace = (other: Area) =>
        !area || other.names.some(each => area.names.some(({ name }) => name === each.name));
      areas = areas.filter(sharesPlace);
      const { text1, city, zipCode } = query.address ?? {};
      const typed = [text1, city, zipCode].filter(Boolean).join(', ');
      if (typed || externalPlaceId || lat) {
        const exact = lat && lng ? placeAt({ lat, lng }) : externalPlaceId && placeById(externalPlaceId);
        const places = exact ? [exact] : findPlaces(typed);
        const problem = findAddressProblem(places, languageId);
        if (problem) return reply.code(problem.status).send(problem.body);
        areas = areasAt(branch, places[0], types);
        if (!areas.length) {
          const other = state.retailer.branches.find(each => areasAt(each, places[0], types).length);
          if (!other) return reply.code(404).send({ error: 'Sorry, we do not deliver to your area' });
          const others = areasAt(other, places[0], types).map(({ id, deliveryTypeId }) => ({ id, deliveryTypeId }));
          return reply.code(303).send({
            branchName: other.name,
            areas: others.map(each => ({ ...each, branchId: other.id, retailerId: state.retailer.id })),
          });
        }
      }
      const start = query.startDate ? new Date(query.startDate) : undefined;
      const all = areas.map(area => withTimes(state, area, start));
      const chosen = all.find(({ id }) => id === areaId) ?? all[0];
      if (!chosen) return reply.code(404).send({ error: 'Sorry, we do not deliver to your area' });
      const answer: AreaTimes = {
        ...chosen,
        haveAvailableDeliverySlots: freeSlots(state, areas[all.indexOf(chosen)]).length > 0,
        areas: all.length > 1 && (query.isMobileExpress || !area) ? all.map(withExpressSlot) : undefined,
      };
      return answer;
    },
  );
}

function addressRoutes(api: Routes, state: State): void {
  api.get(`${V2}/address-setting/is-enabled-address-setting`, { schema: rid }, () => ({
    isEnabled: !!state.retailer['hasAddressSettings'],
  }));
  api.get(`${V2}/address-setting/address-form-settings`, { schema: rid }, () => {
    const field = (label: string, isMandatory = false) => ({ isEnabled: true, isMandatory, label });
    return {
      settings: {
        city: field('city', true),
        address: field('address', true),
        zipCode: field('zip_code'),
        entrance: { isEnabled: false },
        floor: field('floor'),
        apartment: field('apartment_number'),
        buildingCode: { isEnabled: false },
        state: { isEnabled: false },
        comments: field('more_details'),
      },
      mode: state.retailer['addressFiltering'] ?? 0,
    };
  });

  api.post(
    '/v1/retailers/:rid/phone-number/is-valid',
    {
      schema: {
        ...rid,
        body: record({
          phoneNumber: text,
          phoneId: maybe(orNull(int)),
          countryCode: maybe(orNull(text)),
          areaCode: maybe(orNull(text)),
          customValidated: maybe(flag),
          customPhoneNumber: maybe(orNull(text)),
        }),
      },
    },
    // A phone number that only repeats one digit, such as 0000000, is invalid.
    ({ body }, reply) => reply.send(!/^(\d)\1+$/.test(body.phoneNumber)),
  );

  api.get(
    '/v2/google-maps/address',
    {
      schema: {
        querystring: record({
          address: maybe(text),
          lat: maybe(number),
          lng: maybe(number),
          googlePlaceId: maybe(text),
          languageId: int,
        }),
      },
    },
    ({ query: { address, lat, lng, googlePlaceId, languageId } }) => {
      const at = lat !== undefined && lng !== undefined ? { lat, lng } : undefined;
      const places = at ? [placeAt(at)] : googlePlaceId ? [placeById(googlePlaceId)] : findPlaces(address ?? '');
      return {
        results: places.filter(place => !!place).map(place => toResult(place, languageId, at ?? positionOf(place))),
      };
    },
  );

  api.get(
    '/v2/google-maps/auto-complete',
    {
      schema: {
        querystring: record({
          address: text,
          languageId: int,
          types: text,
          countriesIso: maybe(list(text)),
          placeId: maybe(text),
          zipCode: maybe(text),
          validZipCode: maybe(flag),
        }),
      },
    },
    ({ query: { countriesIso = [String(state.retailer['countryIso'])], ...query } }) => ({
      results: predict(query.address, { ...query, countriesIso }),
    }),
  );

  api.get(
    '/v2/zipcode-providers/:rid/address',
    { schema: { ...rid, querystring: record({ zipCode: text, languageId: int }) } },
    ({ query }) => {
      const language = query.languageId === 1 ? 1 : 2;
      const streets = findPlaces(query.zipCode).flatMap(({ city }) =>
        city.streets.map(street => ({
          street: street[language],
          city: city.names[language],
          country: toResult({ city }, language).address_components.find(({ types }) => types.includes('country'))!
            .long_name,
        })),
      );
      return { results: streets };
    },
  );

  const query = record({ libraries: text, key: maybe(text), callback: text, language: text });
  api.get('/maps/script.js', { schema: { querystring: query }, config: { page: true } }, (_, reply) =>
    reply.type('text/javascript').send(readFileSync(new URL('maps/script.js', import.meta.url))),
  );

  api.get('/v2/addresses/cities', { schema: { querystring: record({ term: text, size: int }) } }, ({ query }) => ({
    cities: citiesLike(query.term, String(state.retailer['countryIso'])).slice(0, query.size),
  }));
  api.get(
    '/v2/addresses/streets',
    { schema: { querystring: record({ term: text, cityId: int, size: int }) } },
    ({ query }) => ({
      streets: streetsLike(query.cityId, query.term)
        .slice(0, query.size)
        .map(each => ({ name: each[2] })),
    }),
  );
}

const branchOf = (state: State, id: number) => state.retailer.branches.find(branch => branch.id === id);

/** Returns the areas of a branch to which a place belongs. The `names` of an area are its cities and postal codes. */
const areasAt = ({ areas }: Branch, { city }: Place, types: number[]): Area[] =>
  areas.filter(
    ({ names, deliveryTypeId }) =>
      types.includes(deliveryTypeId) && names.some(({ name }) => [city.names[2], city.zipCode].includes(name)),
  );

/** Returns an error response if no place was found, or several. With `takeFirst`, several places are no error. */
function findAddressProblem(places: Place[], languageId: number, takeFirst = false) {
  if (!places.length) return { status: 400, body: { error: 'Invalid address' } };
  if (places.length === 1 || takeFirst) return undefined;
  return { status: 300, body: { addresses: places.map(place => toResult(place, languageId)) } };
}

/** Returns the shop's local time, as a date whose UTC fields contain it. */
export const shopTime = (state: State) =>
  new Date(state.now().getTime() - Number(state.retailer['timeZoneOffset'] ?? 0) * 60_000);

function withTimes(state: State, area: Area, start?: Date): AreaOfTimes {
  const times = timesOf(area, shopTime(state), state.takenSlots, 7, start);
  const { id, name, names, deliveryMinimumCost, deliveryProduct_Id, retailerProductDeliveryPrice } = area;
  return {
    id,
    name,
    names,
    deliveryTypeId: area.deliveryTypeId as AreaOfTimes['deliveryTypeId'],
    deliveryAreaPrice: retailerProductDeliveryPrice,
    deliveryProductId: deliveryProduct_Id,
    deliveryMinimumCost,
    timesObject: { times },
  };
}

/** In a list of areas, each area also has `times`, which only contains the express slot. */
function withExpressSlot(area: AreaOfTimes): AreaOfTimes {
  const express = area.timesObject?.times?.localDelivery?.[5];
  return { ...area, times: { localDelivery: express ? { 5: express } : {} } };
}

/** Returns the free slots of an area, the earliest first. Express delivery comes last, even if it is full. */
export function freeSlots(state: State, area: Area) {
  const { localDelivery = {} } = timesOf(area, shopTime(state), state.takenSlots);
  return [...(localDelivery[1] ?? []).flatMap(({ times }) => times), ...(localDelivery[5] ? [localDelivery[5]] : [])];
}

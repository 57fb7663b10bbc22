/**
 * Sends the app's first requests from a small script in `index.html`, while the app's own script is still loading.
 * `Http` uses the responses. If the app needs another request than expected here, it sends that itself.
 */
import { CHOOSE_AREA_EVENT, CHOOSE_AREA_MODE } from './app/areas/enums';
import { chooseStartArea } from './app/areas/start-area';
import { visibleBranches } from './app/areas/usable-areas';
import { boostPastPurchases } from './app/account/purchases-boost';
import { CategoryTree, TREE, findCategoryWithAncestors } from './app/catalog/categories/category';
import {
  categorySortParams,
  categoryProductsParams,
  categoryProductsUrl,
} from './app/catalog/categories/category-products/category-request';
import { ComponentProducts } from './app/catalog/home/component-products';
import { HomePageComponent, ITEMS, componentsRequest, isSingleItemComponent } from './app/catalog/home/home-component';
import { PAGE_SIZE, productRequest, searchFilters, searchRequest } from './app/catalog/lists/search-params';
import { offerRequest, offersRequest } from './app/catalog/specials/offers-request';
import { normalizeFields } from './app/frame/api/answer-form';
import { versionHeaders, joinUrl, withQuery } from './app/frame/api/address';
import type { HttpOptions } from './app/frame/api/http';
import { CONFIGURATION } from './app/frame/config/configuration';
import { parseSwitches } from './app/frame/config/parse-settings';
import type { RetailerSettings } from './app/frame/config/types';
import { MOBILE_SERVICE_ID } from './app/frame/enums';
import { tryParseJson } from './app/frame/json';
import type { EarlyAnswer } from './app/frame/mobile-data';
import { QV_HOME_PAGE_COMPONENT_TYPES } from './app/product/enums';

const { apiUrl, appId, retailer, retailerId } = qv.mobileData;
const login = tryParseJson<{ token?: string; uid?: number; organizationBranches?: number[] }>(
  localStorage.getItem('userLoginData'),
  {},
);
const authorization = login.token && `Bearer ${login.token}`;
const early: Record<string, Promise<EarlyAnswer | undefined>> = (qv.early = {});
let branchId: number | undefined;
let configuration: Promise<RetailerSettings>;

async function fetchAnswer(url: string): Promise<EarlyAnswer> {
  const headers = {
    Accept: 'application/json, */*',
    ...versionHeaders(),
    ...(authorization && { Authorization: authorization }),
  };
  const answer = await fetch(url, { headers });
  const { status, statusText } = answer;
  return { status, statusText, headers: answer.headers, text: await answer.text() };
}

async function requestEarly<T>({ url, params }: HttpOptions): Promise<T> {
  const path = url.replace(':rid', String(retailerId)).replace(':bid', String(branchId));
  const address = withQuery(joinUrl(apiUrl!, path), { ...params, appId: MOBILE_SERVICE_ID });
  const answer = (early[address + (authorization ?? '')] = fetchAnswer(address).catch(() => undefined));
  return normalizeFields(JSON.parse((await answer)!.text), url);
}

/**
 * Returns what requests for products need, and sets `branchId`. Throws if the app might choose another branch or send
 * other requests.
 */
async function prepareListRequest() {
  const retailer = await configuration;
  // If the app is already running, it has taken the responses from `early`, and sends all further requests itself.
  const isLate = !Object.keys(early).length;
  // The URL may name another branch, and the shopper's filters change the requests for products.
  const isFiltered = /\d\]/.test(localStorage.getItem('zentaro-permanentFilters') ?? '');
  if (isLate || isFiltered || !isPlain) throw new Error('The app asks itself');

  parseSwitches(retailer.settings);
  const { settings } = retailer;
  const { branch } = chooseStartArea(
    {
      branchId: Number(localStorage.getItem('zentaroBranchId')),
      branchAreaId: null,
      branchAreaText: null,
      isPrerender: false,
    },
    {
      retailer,
      visible: visibleBranches(retailer, login.organizationBranches ?? null),
      event: settings.chooseAreaOnEnterSite === false ? CHOOSE_AREA_EVENT.CART_ACTIVITY : CHOOSE_AREA_EVENT.ENTER_SITE,
      mode: CHOOSE_AREA_MODE.TYPE_AREA,
    },
  );
  if (!branch) throw new Error('The shopper is asked');
  branchId = branch.id;
  const languageId = Number(localStorage.getItem('zentaroLanguageId')) || qv.mobileData.retailerLanguageId;
  return { settings, languageId, boost: boostPastPurchases(retailer, login.uid) };
}

async function requestHome(): Promise<void> {
  const { components } = await requestEarly<{ components: HomePageComponent[] }>(componentsRequest());
  const { settings } = await prepareListRequest();
  const strips = components
    .filter(isSingleItemComponent)
    .map(component =>
      component.typeId === QV_HOME_PAGE_COMPONENT_TYPES.SPECIALS_CAROUSEL
        ? requestEarly(offersRequest({ from: 0, size: ITEMS }, qv.mobileData))
        : new ComponentProducts({ request: requestEarly }, component).get(0, ITEMS, searchFilters(settings)),
    );
  await Promise.all(strips);
}

async function requestCategory(id: string): Promise<void> {
  const { categories } = await requestEarly<CategoryTree>(TREE);
  const path = findCategoryWithAncestors(Number(id), categories);
  if (!path) return;
  const { boost, ...wanted } = await prepareListRequest();
  const params = { ...categoryProductsParams(path, wanted), ...categorySortParams(path, [boost]) };
  await requestEarly({ url: categoryProductsUrl(path), params });
}

async function requestSearch(query: string): Promise<void> {
  const { boost, ...wanted } = await prepareListRequest();
  const { url, params } = searchRequest(decodeURIComponent(query), wanted);
  await requestEarly({ url, params: { ...params, from: 0, size: PAGE_SIZE, ...(boost && { sortBoosts: [boost] }) } });
}

const requestInBranch = (http: HttpOptions) => prepareListRequest().then(() => requestEarly(http));
const requestOffer = (id: string) => requestInBranch(offerRequest(id, { from: 0, size: PAGE_SIZE }));
const requestProduct = (name: string) => (id: string) =>
  Promise.all([requestInBranch(productRequest(name, id)), requestHome()]);

/**
 * The URLs by which shoppers open the shop: how they begin, the files with the code of their screens, and the first
 * requests of these screens.
 */
const SCREENS: [start: RegExp, code: string[], ask?: (id: string) => Promise<unknown>][] = [
  [/^\/\?catalogProduct=(\d+)/, ['show-dialog', 'single-product'], requestProduct('catalogProduct')],
  [/^\/\?product=(\d+)/, ['show-dialog', 'single-product'], requestProduct('product')],
  [/^\/\?special=(\d+)/, ['show-dialog', 'special-dialog'], id => Promise.all([requestOffer(id), requestHome()])],
  [/^\/(?=$|\?)/, [], requestHome],
  [/^\/search\/([^?]+)/, ['search'], requestSearch],
  [/^\/categories\/(\d+)\/products/, ['categories', 'category-products'], requestCategory],
  [/^\/categories/, ['categories'], () => requestEarly(TREE)],
  [/^\/specials\/(\d+)/, ['specials', 'special-products'], requestOffer],
  [/^\/specials/, ['specials'], () => requestInBranch(offersRequest({ from: 0, size: PAGE_SIZE }, qv.mobileData))],
  [/^\/cart/, ['cart-screen']],
];

// Ignores the parameters with which emails and advertisements count their visitors.
const query = location.search.replace(/[?&](utm_\w+|gclid|fbclid)=[^&]*/g, '').replace(/^&/, '?');
const address = location.pathname.replace(/^\/[a-z]{2}(?=\/)/, '') + query;
const [start, code, ask] = SCREENS.find(([start]) => start.test(address)) ?? [/^/, []];
const [found, id] = start.exec(address)!;
const isPlain = found === address;

// Preloads the code of the screen to which the URL leads, because the shopper waits for that, too.
const needed = code.length ? ['later-en', ...code] : [];
for (const href of new Set(needed.flatMap(name => qv.linked?.[name] ?? []))) {
  document.head.append(Object.assign(document.createElement('link'), { rel: 'modulepreload', href }));
}

if (apiUrl && !appId && !retailer) {
  configuration = requestEarly<RetailerSettings>(CONFIGURATION);
  // Ignores failures, because the app notices them, too, and tells the shopper.
  Promise.all([configuration, ask?.(id)]).catch(() => undefined);
}

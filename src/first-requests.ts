/**
 * Stands in the start page itself: what the app asks for first travels while its script does. `Http` takes the
 * answers. Where the app decides otherwise than is foreseen here, it asks itself.
 */
import { visibleBranches } from './app/areas/area-index';
import { CHOOSE_AREA_EVENT, CHOOSE_AREA_MODE } from './app/areas/enums';
import { chooseStartArea } from './app/areas/start-area';
import { TREE } from './app/catalog/categories/category';
import { ComponentProducts } from './app/catalog/home/component-products';
import { HomePageComponent, ITEMS, componentsRequest, isSingleItemComponent } from './app/catalog/home/home-component';
import { searchFilters } from './app/catalog/lists/search-params';
import { offersRequest } from './app/catalog/specials/offers-request';
import { buildHeaders, join, withQuery } from './app/frame/api/address';
import type { HttpOptions } from './app/frame/api/http';
import { CONFIGURATION } from './app/frame/config/configuration';
import { parseSwitches } from './app/frame/config/parse-settings';
import type { RetailerSettings } from './app/frame/config/types';
import { MOBILE_SERVICE_ID } from './app/frame/enums';
import { tryParseJson } from './app/frame/json';
import type { EarlyAnswer } from './app/frame/mobile-data';
import { QV_HOME_PAGE_COMPONENT_TYPES } from './app/product/enums';

const { apiUrl, appId, retailer, retailerId } = qv.mobileData;
const login = tryParseJson<{ token?: string; organizationBranches?: number[] }>(
  localStorage.getItem('userLoginData'),
  {},
);
const authorization = login.token && `Bearer ${login.token}`;
const early: Record<string, Promise<EarlyAnswer | undefined>> = (qv.early = {});
let branchId: number | undefined;

async function get(url: string): Promise<EarlyAnswer> {
  const headers = {
    Accept: 'application/json, */*',
    ...buildHeaders(),
    ...(authorization && { Authorization: authorization }),
  };
  const answer = await fetch(url, { headers });
  const { status, statusText } = answer;
  return { status, statusText, headers: answer.headers, text: await answer.text() };
}

async function request<T>({ url, params }: HttpOptions): Promise<T> {
  const path = url.replace(':rid', String(retailerId)).replace(':bid', String(branchId));
  const address = withQuery(join(apiUrl!, path), { ...params, appId: MOBILE_SERVICE_ID });
  const answer = (early[address + (authorization ?? '')] = get(address).catch(() => undefined));
  return JSON.parse((await answer)!.text);
}

/** Of the home screen, in the branch where the shopper was. */
async function askForProducts(configuration: Promise<RetailerSettings>): Promise<void> {
  const { components } = await request<{ components: HomePageComponent[] }>(componentsRequest());
  // An app that runs by now has taken the answers, and asks on by itself.
  if (!Object.keys(early).length) return;
  // The address may name another branch, and filters change what is asked for.
  const isFiltered = /\d\]/.test(localStorage.getItem('zentaro-permanentFilters') ?? '');
  if (location.search || isFiltered) return;

  const retailer = await configuration;
  parseSwitches(retailer.settings);
  const { chooseAreaOnEnterSite } = retailer.settings;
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
      event: chooseAreaOnEnterSite === false ? CHOOSE_AREA_EVENT.CART_ACTIVITY : CHOOSE_AREA_EVENT.ENTER_SITE,
      mode: CHOOSE_AREA_MODE.TYPE_AREA,
    },
  );
  if (!branch) return;
  branchId = branch.id;
  const strips = components
    .filter(isSingleItemComponent)
    .map(component =>
      component.typeId === QV_HOME_PAGE_COMPONENT_TYPES.SPECIALS_CAROUSEL
        ? request(offersRequest({ from: 0, size: ITEMS }, qv.mobileData))
        : new ComponentProducts({ request }, component).get(0, ITEMS, searchFilters(retailer.settings)),
    );
  await Promise.all(strips);
}

const parts = location.pathname.split('/');
const [screen, files = []] = Object.entries(qv.linked ?? {}).find(([name]) => parts.includes(name)) ?? [];
// Who comes by a link waits for the code of its screen, too.
for (const href of files) {
  document.head.append(Object.assign(document.createElement('link'), { rel: 'modulepreload', href }));
}

if (apiUrl && !appId && !retailer) {
  const configuration = request<RetailerSettings>(CONFIGURATION);
  const others = [location.pathname === '/' && askForProducts(configuration), screen === 'categories' && request(TREE)];
  // The app meets the same failures, and says so.
  Promise.all([configuration, ...others]).catch(() => undefined);
}

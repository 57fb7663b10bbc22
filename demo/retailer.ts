import { readFileSync } from 'node:fs';
import { userIdOf } from './account.ts';
import { PICTURES } from './data/pictures.ts';
import { tagIds } from './data/tags.ts';
import { texts } from './data/texts.ts';
import { type Routes, anything, ids, int, maybe, orNull, record, text } from './forms.ts';
import type { State } from './state.ts';

const captcha = readFileSync(new URL('captcha.js', import.meta.url));
const ofRetailer = { schema: { params: ids('rid') } };
const V2 = '/v2/retailers/:rid';

/**
 * Adds the routes of the retailer's configuration, of updates to the phone app, and of pages that the retailer writes.
 */
export function retailerRoutes(api: Routes, state: State): void {
  api.get(
    '/retailers/:rid/configuration',
    { schema: { params: ids('rid'), querystring: record({ isDoEbt: maybe(int) }) } },
    () => state.retailer,
  );
  api.get('/retailers/:rid', ofRetailer, () => state.retailer);
  api.get(`${V2}/retailers/:hub`, { schema: { params: ids('rid', 'hub') } }, ({ params }) => ({
    retailer: {
      id: params.hub,
      domainName: 'hub.example',
      siteColor: '0A7A4B',
      webSiteTitle: 'The hub',
      hubRegisterName: 'Market Street',
      hubRegisterPolicyText:
        '<h3>Market Street</h3><p>Market Street keeps your name and email address to send you the offers of its shops. ' +
        'You can <b>end that at any time</b> in your account.</p>',
    },
  }));
  api.get(`${V2}/domains/main`, ofRetailer, () => ({}));
  api.get('/ping', () => 'pong');
  api.get(
    '/captcha.js',
    { schema: { querystring: record({ onload: text, render: text }) }, config: { page: true } },
    (_, reply) => reply.type('text/javascript').send(captcha),
  );
  api.get('/lp/loyalty', { schema: { querystring: anything }, config: { page: true } }, (_, reply) =>
    reply
      .type('text/html')
      .send(
        '<!doctype html><title>Green Basket</title><link rel="icon" href="data:," /><h1>Join the Green Basket club</h1>',
      ),
  );

  api.get(`${V2}/configurations/cameraPermissionPopup`, ofRetailer, () => ({
    CameraPermissionPopup: {
      text: {
        en: 'Green Basket needs the camera to read barcodes.',
        he: 'גרין בסקט צריכה את המצלמה כדי לקרוא ברקודים.',
      },
    },
  }));
  api.get(`${V2}/configurations/appVersionUpdatePopup`, ofRetailer, () => ({
    AppVersionUpdatePopup: {
      title: { en: 'A new Green Basket is here', he: 'גרין בסקט חדשה הגיעה' },
      text: { en: 'Update the app to go on shopping.', he: 'עדכנו את האפליקציה כדי להמשיך בקניות.' },
      allowButtonText: { en: 'Update', he: 'עדכון' },
    },
  }));
  api.get(`${V2}/limit-configurations/limitations`, ofRetailer, () => {
    const heavy = tagIds['heavy']!;
    const products = state.products.filter(({ productTags }) => productTags.includes(heavy));
    const names = texts('Heavy packages', 'אריזות כבדות');
    const languageEntry = (displayName: string) => ({ displayName, iconResourceUrl: `${PICTURES}/icons/package.svg` });
    return {
      heavyPackageLimits: [
        {
          productTagId: heavy,
          maxQuantity: 8,
          excludeSingleProducts: false,
          supportExpressDelivery: true,
          supportScheduled: true,
          languages: { 1: languageEntry(names[1]), 2: languageEntry(names[2]) },
        },
      ],
      mapOfProductTagProducts: { [heavy]: products.map(({ productId }) => productId) },
      mapOfRetailerProductTagProducts: { [heavy]: products.map(({ id }) => id) },
    };
  });

  const update = record({
    currentVersion: maybe(text),
    appleAppId: maybe(text),
    qvVersion: maybe(text),
    androidUpdateAvailability: maybe(anything),
  });
  api.get(
    '/v2/services/3/platforms/:platform/retailers/:rid/app-version/check-force-update',
    { schema: { params: ids('platform', 'rid'), querystring: update } },
    (_, reply) => reply.send(!!state.mustUpdate),
  );
  api.get('/v2/services/3/versions/active', () => ({ version: 'demo' }));
  api.post(
    '/retailers/:rid/apptokens',
    { schema: { ...ofRetailer.schema, body: record({ serviceId: int, service: text, appToken: text }) } },
    () => ({}),
  );

  api.get(`${V2}/web-pages/:id`, { schema: { params: ids('rid', 'id') } }, ({ params }, reply) => {
    const page = webPages[params.id];
    return page ? { components: page } : reply.code(404).send({ error: 'Page not found' });
  });
  const message = record({
    message: text,
    email: maybe(text),
    fullName: maybe(text),
    name: maybe(text),
    phone: maybe(text),
    branchId: maybe(int),
    userId: maybe(int),
    recaptchaHash: maybe(orNull(text)),
  });
  api.post('/retailers/:rid/contactUs', { schema: { ...ofRetailer.schema, body: message } }, request => {
    const user = userIdOf(state, request);
    if (!user) return {};
    const comment = request.body.message;
    const createdDate = state.now().toISOString().replace('Z', '');
    const tickets = state.tickets.get(user) ?? [];
    const comments = [{ comment, commentById: user, dbDate: createdDate }];
    const ticket = { id: 9 + tickets.length, subject: comment.slice(0, 40), createdDate, statusId: 1, comments };
    state.tickets.set(user, [ticket, ...tickets]);
    return {};
  });

  api.get(`${V2}/global/iframe-failure`, ofRetailer, () => ({}));
  api.get(`${V2}/analytic-services/getSelectedAnalyticServiceProviderData`, ofRetailer, () => ({
    selectedProviderId: 2,
    fields: { storeId: { value: 'sample' } },
  }));
  const entry = { message: text, metadata: maybe(anything), userId: maybe(text) };
  api.post(
    `${V2}/analytic-services/_log`,
    {
      schema: { ...ofRetailer.schema, body: record({ ...entry, event: maybe(text), error: maybe(anything) }) },
    },
    () => ({}),
  );
}

const block = (type: number, value: string) => ({ type, value, backgroundColor: '#ffffff', spacing: 16 });

/**
 * The pages that the retailer writes, by their ids. They consist of blocks with text (1), pictures (2) and HTML (3).
 */
const webPages: Record<number, ReturnType<typeof block>[]> = {
  1: [
    block(2, `${PICTURES}/scenes/fresh.jpg`),
    block(1, '<h2>How we deliver</h2><p>We pack in the morning, cool what must stay cool, and ring once.</p>'),
    block(3, '<ul><li>Order until midnight for the next day</li><li>Express within the hour near our stores</li></ul>'),
  ],
  2: [block(1, '<h2>Returns</h2><p>Not good? Tell us within a week and you get your money back.</p>')],
};

import { type Routes, ids, int, maybe, record } from './forms.ts';
import type { State } from './state.ts';

export function retailerRoutes(api: Routes, state: State): void {
  api.get(
    '/retailers/:rid/configuration',
    { schema: { params: ids('rid'), querystring: record({ isDoEbt: maybe(int) }) } },
    () => state.retailer,
  );

  const ofRetailer = { schema: { params: ids('rid') } };
  api.get('/v2/retailers/:rid/limit-configurations/limitations', ofRetailer, () => ({
    heavyPackageLimits: [],
    mapOfProductTagProducts: {},
    mapOfRetailerProductTagProducts: {},
  }));
  api.get('/v2/retailers/:rid/configurations/cameraPermissionPopup', ofRetailer, () => ({
    CameraPermissionPopup: { text: { en: 'Green Basket needs the camera to read barcodes.' } },
  }));
  api.get('/v2/retailers/:rid/configurations/appVersionUpdatePopup', ofRetailer, () => ({
    AppVersionUpdatePopup: { title: { en: 'A new Green Basket is here' } },
  }));
}

import { inject } from '@angular/core';
import { MDesign } from '../dialogs/m-design';
import { UrlDialog } from '../dialogs/url-dialogs';

/** Stands in for the `load` of a screen that isn't built yet. */
export const unbuilt = () => import('./screen').then(m => m.UnbuiltScreen);

/** Opens a dialog that isn't built yet. */
export const openUnbuilt = (design: MDesign, name: string, value = ''): Promise<unknown> =>
  design.dialog({
    load: () => import('./dialog').then(m => m.UnbuiltDialog),
    inputs: { name, value },
    multiple: true,
    dontPreventRouteChange: true,
  });

/** Stands in for the `show` of a dialog by address that isn't built yet. */
export const unbuiltDialog =
  (name: string): UrlDialog<string>['show'] =>
  ({ value }) =>
    openUnbuilt(inject(MDesign), name, value);

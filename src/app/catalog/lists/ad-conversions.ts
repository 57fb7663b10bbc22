import { DestroyRef, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Promotions } from '../../analytics/promotions';
import { isProduct } from '../../cart/line';
import { Events } from '../../frame/events';
import { tryParseJson } from '../../frame/json';
import { Root } from '../../frame/root';
import { ADVERTISEMENT_CONVERSION_TYPE } from '../../product/enums';
import type { Product } from '../../product/product';

const { ADD_TO_CART, CHARGE } = ADVERTISEMENT_CONVERSION_TYPE;

/**
 * For a screen or dialog that an advertisement may lead to: counts what the shopper then puts into the cart. The address says
 * under `events` what to call, an advertisement's id or an address for each kind of success. Only some products may
 * count as sold by it.
 */
export function countAdConversions(isSold: (product: Product) => boolean = () => true): void {
  const [destroyRef, events, promotions, root, state] = [
    inject(DestroyRef),
    inject(Events),
    inject(Promotions),
    inject(Root),
    inject(StateService),
  ];
  const text: string | undefined = state.params['events'];
  if (!text) return;
  const conversions = tryParseJson<Record<number, unknown>>(text, {});
  const [added, charged] = [conversions[ADD_TO_CART], conversions[CHARGE]].map(known);

  events.on(
    'cart.lines.add.click',
    ({ lines }) => {
      // With the first product come lines for its delivery.
      const products = lines.filter(isProduct);
      if (added && products.length) promotions.firePromotionEvent(added);
      const sold = products.find(line => isSold(line.product));
      if (charged && sold) sold.adConversionUrl = charged;
    },
    destroyRef,
  );
  const clean = () => destroyRef.destroyed || state.go('.', { events: null }, { location: 'replace' });
  if (root.initDialogClosed) setTimeout(clean);
  else events.on('initDialog.closed', clean, destroyRef);
}

/** The back end will call it, so it must be nothing but an advertisement's id or a web address. */
const known = (conversion: unknown): string | undefined =>
  /^(\d+|https?:\/\/\S+)$/i.test(String(conversion)) ? String(conversion) : undefined;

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
 * Reports the success of an advertisement that has opened the calling screen or dialog. The URL's `events` parameter
 * contains what to report for each of two events.
 *
 * `ADD_TO_CART` is reported when the shopper adds any product to the cart. `CHARGE` is only stored in the cart line of
 * an advertised product, and the back end receives it with that line. `isSold` returns whether a product was
 * advertised.
 */
export function trackAdConversions(isSold: (product: Product) => boolean = () => true): void {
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
  const [added, charged] = [conversions[ADD_TO_CART], conversions[CHARGE]].map(validConversion);

  events.on(
    'cart.lines.add.click',
    ({ lines }) => {
      // Leaves out the delivery fee, which is added together with the first product.
      const products = lines.filter(isProduct);
      if (added && products.length) promotions.firePromotionEvent(added);
      const sold = products.find(line => isSold(line.product));
      if (charged && sold) sold.adConversionUrl = charged;
    },
    destroyRef,
  );
  const removeEventsParam = () => destroyRef.destroyed || state.go('.', { events: null }, { location: 'replace' });
  if (root.initDialogClosed) setTimeout(removeEventsParam);
  else events.on('initDialog.closed', removeEventsParam, destroyRef);
}

/** Returns the value as text if it is an advertisement's id or a web URL, and otherwise undefined. */
const validConversion = (conversion: unknown): string | undefined =>
  /^(\d+|https?:\/\/\S+)$/i.test(String(conversion)) ? String(conversion) : undefined;

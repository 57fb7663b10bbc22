import { inject } from '@angular/core';
import { ChosenArea } from '../areas/chosen-area';
import { DeliveryMode } from '../areas/delivery-mode';
import { QvDeliveryTimesService } from '../areas/delivery-times';
import { Cart } from '../cart/cart';
import { Config } from '../frame/config/config';
import { quietly } from '../frame/quietly';
import { refreshWhenOld } from '../frame/when-back';
import { PRODUCT_TAG_ID } from '../product/enums';
import { PermanentFilters } from '../product/permanent-filters';
import { QvProductTags } from '../product/product-tags';

/**
 * Removes filters for the whole shop that are out of date, because they would hide products that the shopper can buy.
 * Does so now, and when the shopper returns to the app after some time.
 */
export function dropOutdatedFilters(): void {
  const [cart, chosen, config, delivery] = [inject(Cart), inject(ChosenArea), inject(Config), inject(DeliveryMode)];
  const [filters, tags, times] = [inject(PermanentFilters), inject(QvProductTags), inject(QvDeliveryTimesService)];

  /** Removes the filters for product tags that the retailer has deleted. */
  const dropDeletedTags = async () => {
    const id = filters.productTags.filter(id => id !== PRODUCT_TAG_ID.EXPRESS_DELIVERY);
    if (!id.length) return;
    const { productTags } = await tags.getProductTags({ from: 0, size: id.length, id }, { fireAndForgot: true });
    const gone = id.filter(id => !productTags.some(tag => tag.id === id));
    if (gone.length) await filters.removeProductTagsFilters(gone);
  };
  /**
   * If the shopper has chosen express delivery, requests the slots. If the response shows that express delivery has
   * ended, `DeliveryMode` switches to scheduled delivery and its area.
   */
  const leaveExpressIfOver = async () => {
    await config.waitForInit();
    if (!delivery.isExpressChosen || !chosen.branch) return;
    await times.getNextDeliveryTimes({}, chosen.getBranchArea(), cart.serverCartId);
  };
  const dropOutdated = () => Promise.all([dropDeletedTags(), leaveExpressIfOver()]);
  void quietly(dropOutdated());
  refreshWhenOld(dropOutdated);
}

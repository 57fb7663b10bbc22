import { inject } from '@angular/core';
import { ChosenArea } from '../areas/chosen-area';
import { DeliveryMode } from '../areas/delivery-mode';
import { QvDeliveryTimesService } from '../areas/delivery-times';
import { Cart } from '../cart/cart';
import { Config } from '../frame/config/config';
import { quietly } from '../frame/quietly';
import { whenOld } from '../frame/when-back';
import { PRODUCT_TAG_ID } from '../product/enums';
import { PermanentFilters } from '../product/permanent-filters';
import { QvProductTags } from '../product/product-tags';

/** What filters the whole shop may be over, and would leave nothing to buy: it goes, on whichever screen the shopper is. */
export function followFilters(): void {
  const [cart, chosen, config, delivery] = [inject(Cart), inject(ChosenArea), inject(Config), inject(DeliveryMode)];
  const [filters, tags, times] = [inject(PermanentFilters), inject(QvProductTags), inject(QvDeliveryTimesService)];

  /** The retailer has given up a tag. */
  const dropTags = async () => {
    const id = filters.productTags.filter(id => id !== PRODUCT_TAG_ID.EXPRESS_DELIVERY);
    if (!id.length) return;
    const { productTags } = await tags.getProductTags({ from: 0, size: id.length, id }, { fireAndForgot: true });
    const gone = id.filter(id => !productTags.some(tag => tag.id === id));
    if (gone.length) await filters.removeProductTagsFilters(gone);
  };
  /** Express delivery has closed or was given up: the slots tell, and lead back to the area before. */
  const leaveExpress = async () => {
    await config.waitForInit();
    if (!delivery.mayBeOver || !chosen.branch) return;
    await times.getNextDeliveryTimes({}, chosen.getBranchArea(), cart.serverCartId);
  };
  const look = () => Promise.all([dropTags(), leaveExpress()]);
  void quietly(look());
  whenOld(look);
}

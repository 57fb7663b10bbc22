import { Injectable, inject } from '@angular/core';
import { doNotRemoveTemporarilyMissingItems, isSellable } from './stock';
import { MDesign } from '../frame/dialogs/m-design';
import { productName } from '../product/filters';
import { translate } from '../frame/filters/translate';
import { quietly } from '../frame/quietly';
import { Orders } from '../orders/orders';
import { CART_LINE_TYPES, CartLineType } from './enums';
import { weightToPieces, isUnitsWeighable } from '../product/sale-unit';
import type { Product } from '../product/product';
import type { CartLine, NewLine } from './types';

/** A line of an order or a list that is about to be added to the cart. */
export type SourceLine = Partial<
  Pick<
    CartLine,
    | 'type'
    | 'quantity'
    | 'isCase'
    | 'isPseudo'
    | 'comments'
    | 'adminComments'
    | 'metaData'
    | 'productPropertyValue'
    | 'product'
  >
> & {
  /** The number of units of a weighed product. `quantity` is then their weight. */
  weighableProductUnits?: number;
  name?: string;
  barcode?: string;
  productId?: number;
  retailerProductId?: number;
};

export interface ActiveLinesOptions {
  withRegisterLoyalty?: boolean;
  withDelivery?: boolean;
  allTypes?: boolean;
}

const { PRODUCT, COUPON, DELIVERY, REGISTER_LOYALTY } = CART_LINE_TYPES;

/** Finds out which lines of an order or a list can be added to the cart, and tells the shopper which can't. */
@Injectable({ providedIn: 'root' })
export class ActiveLines {
  private readonly mDesign = inject(MDesign);
  private readonly orders = inject(Orders);
  /** Settles when the latest alert has closed. Await this before opening another screen, because that would close it. */
  alertClosed?: Promise<unknown>;

  /**
   * Returns copies of the products and coupons that can be added to the cart, and shows unavailable ones in an alert.
   * Ignores other lines, such as fees, unless `options` asks for them.
   */
  getActiveLines(lines: SourceLine | SourceLine[], options?: ActiveLinesOptions): NewLine[] {
    return this.filterActiveAndAlert(lines, options).map(copyToNewLine);
  }

  /** Like `getActiveLines`, but returns the original lines. */
  filterActiveAndAlert(lines: SourceLine | SourceLine[], options: ActiveLinesOptions = {}): SourceLine[] {
    const considered = [lines].flat().filter(({ type }) => isRequestedType(type, options));
    const active = considered.filter(line => (this.orders.orderInEdit && line.product) || isActive(line));
    const notActiveLines = considered.filter(line => !active.includes(line));
    if (notActiveLines.length) {
      const load = () => import('./dialogs/lines-alert').then(m => m.LinesAlert);
      const heading = 'We are not able to add the following products to your current order';
      const inputs = { heading, lines: notActiveLines.map(lineDescription) };
      this.alertClosed = quietly(this.mDesign.dialog({ load, inputs, focusOnOpen: false }));
    }
    return active;
  }
}

function isRequestedType(type: CartLineType | undefined, options: ActiveLinesOptions): boolean {
  if (type === REGISTER_LOYALTY && !options.withRegisterLoyalty) return false;
  const isUsual = !type || type === PRODUCT || type === COUPON;
  return isUsual || !!options.allTypes || (!!options.withDelivery && type === DELIVERY);
}

function isActive(line: SourceLine): boolean {
  const { product, type = PRODUCT, isPseudo } = line;
  if (!product) return false;
  return isPseudo || type !== PRODUCT || isSellable(line) || doNotRemoveTemporarilyMissingItems();
}

/** Creates a line for the cart from a line of an order or a list, with its comments and the chosen property. */
export function copyToNewLine(line: SourceLine): NewLine {
  const { isPseudo, isCase, comments, adminComments, type, metaData, productPropertyValue } = line;
  // Leaves out what the app has stored on the product for showing it, such as its cart lines and its replacements.
  const {
    singleLine: _single,
    caseLine: _case,
    itemsData: _list,
    _suggestions,
    offered: _offered,
    oosProduct: _oos,
    ...own
  } = line.product!;
  const product = structuredClone<Product>(own);
  const isMixed = !!product.productDisplayModeId;
  const soldBy = isMixed ? (line.weighableProductUnits ? 'Unit' : 'Weight') : undefined;
  const values = { isPseudo, isCase, comments, adminComments, type, metaData, productPropertyValue, soldBy } as const;
  return { ...values, product, quantity: quantityInProductUnit(line, product) };
}

function quantityInProductUnit(line: SourceLine, product: Product): number | undefined {
  const { isCase, quantity, weighableProductUnits: units } = line;
  if (!isCase && quantity && !product.isWeighable) return weightToPieces(quantity, units);
  if (isCase || !isUnitsWeighable(product)) return quantity;
  if (product.productDisplayModeId) return units || quantity;
  return (line.weighableProductUnits ??= Math.round((quantity ?? 0) / product.weight!));
}

/** Returns the product's name. Without a product, returns what else identifies the line. */
function lineDescription({ product, name, barcode, productId, retailerProductId }: SourceLine): string {
  if (product) return productName(product);
  return Object.entries({ name, barcode, id: productId ?? retailerProductId })
    .filter(([, value]) => value)
    .map(([label, value]) => `${translate(label, ':')} ${value}`)
    .join(', ');
}

import { Injectable, inject } from '@angular/core';
import { Cart } from '../../cart/cart';
import { MOST } from '../../cart/cart-lines';
import { roundQuantity } from '../../cart/line';
import { Api } from '../../frame/api/api';
import type { Product } from '../../product/product';
import { convertQuantity, isUnitsWeighable } from '../../product/sale-unit';
import { PRODUCTS, ProductPage } from '../lists/search-params';

/** A product that a link from another website offers to add to the cart. */
export interface ExternalLine {
  product: Product;
  readonly quantity: number;
  /** Whether the shopper has added this line to the cart. */
  editState: boolean;
}

export interface ExternalCart {
  cartLines: ExternalLine[];
  /** Lines with products that the branch doesn't sell. */
  cartLinesMissing: ExternalLine[];
  itemsNotFound: number;
  itemsWithQuantity: number;
}

/** Finds the products that a link from another website names, in the form "barcode,quantity;barcode,quantity". */
@Injectable({ providedIn: 'root' })
export class ExternalCartService {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  /**
   * The lines that were created last, and the text in the link that names their products (`value`). When the shopper
   * opens a product and comes back, all lines are created anew. A new line counts as added if the old one did, and if
   * its product is still in the cart.
   */
  private latest?: { value: string; lines: readonly ExternalLine[] };

  async createProductsList(value: string): Promise<ExternalCart> {
    const quantities = new Map(
      value
        .split(';')
        .map(entry => entry.split(',').map(part => part.trim()))
        .filter(parts => parts.length === 2 && parts[0]) as [string, string][],
    );
    if (!quantities.size) throw new Error('The link names no products');
    const filters = { must: { term: { localBarcode: [...quantities.keys()] } } };
    const { products = [] } = await this.api.request<ProductPage>({ url: PRODUCTS, params: { filters } });
    const result: ExternalCart = { cartLines: [], cartLinesMissing: [], itemsNotFound: 0, itemsWithQuantity: 0 };
    for (const product of products) {
      const quantity = quantities.get(String(product.localBarcode));
      if (!product.id || quantity === undefined) continue;
      quantities.delete(String(product.localBarcode));
      this.cart.getProduct(product);
      const isHere = product.branch?.isVisible !== false;
      const before = this.latest?.value === value && this.latest.lines.find(each => each.product.id === product.id);
      const editState = !!before && before.editState && !!this.cart.getProductLine(product)?.quantity;
      const amount = isHere ? parseQuantityAndSetUnit(product, quantity) : 0;
      const line: ExternalLine = {
        product,
        // A fraction is a weight. Converts it each time, because the cart may be loaded later than this line, and may
        // count the product in pieces.
        get quantity() {
          return amount % 1 ? convertQuantity(product.soldBy, { product, quantity: amount, soldBy: 'Weight' }) : amount;
        },
        editState,
      };
      (isHere ? result.cartLines : result.cartLinesMissing).push(line);
    }
    this.latest = { value, lines: result.cartLines };
    return { ...result, itemsWithQuantity: result.cartLines.length, itemsNotFound: quantities.size };
  }
}

/**
 * Returns the quantity in the text, or 1 if it contains none. Products that are only sold by the piece get whole
 * numbers. If a product is sold by the piece and by weight, a fraction means a weight. The product's unit is changed to
 * match, unless the cart already contains the product.
 */
function parseQuantityAndSetUnit(product: Product, text: string): number {
  const amount = roundQuantity(Number(text));
  if (!(amount > 0)) return 1;
  if (!product.isWeighable) return Math.min(Math.trunc(amount) || 1, MOST);
  if (amount % 1 && isUnitsWeighable(product) && !product.singleLine) product.soldBy = 'Weight';
  return Math.min(amount, MOST);
}

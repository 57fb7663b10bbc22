import { Injectable, inject } from '@angular/core';
import { Cart } from '../../cart/cart';
import { isProduct } from '../../cart/line';
import type { NewLine } from '../../cart/types';
import { Api } from '../../frame/api/api';
import { isOutage } from '../../frame/api/outage';
import type { ApiOptions, RequestError } from '../../frame/api/types';
import { Events } from '../../frame/events';
import { convertQuantity, soldByInLists } from '../../product/sale-unit';
import type { ServerListItem } from './items';

declare module '../../frame/events' {
  interface AppEvents {
    /**
     * The shopper adds products to an existing shopping list, or changes the comment of an item. Contains the
     * `productId` of each product.
     */
    'cart.lines.added.to.mylist': (number | undefined)[];
  }
}

export interface ShopList {
  id: number;
  name: string;
  creationDate?: string;
}

export interface ServerList {
  name: string;
  items: ServerListItem[];
}

export interface ListsOfProduct {
  formattedNameList?: string;
  dontContainProductList?: { Id: number; Name: string }[];
}

/**
 * An item to send. An item may be only a text, which another app of the retailer has put on the list. Its `productId`
 * is stored here, because its `product` has none.
 */
type Entry = NewLine & { productId?: number };

const THERE_ALREADY = 409;
const LISTS = 'retailers/:rid/users/:uid/shopLists';

/** The shopper's own lists. */
@Injectable({ providedIn: 'root' })
export class ShoppingList {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly events = inject(Events);
  /** The name of the last new list, if it isn't known whether the back end has created it. */
  private lostList?: string;
  /** URL of the last request that added a product, if it isn't known whether that succeeded. */
  private lostAddition?: string;

  getLists(options?: ApiOptions): Promise<{ shopLists: ShopList[] }> {
    return this.api.request({ method: 'GET', url: LISTS }, options);
  }

  getList(id: number, options?: ApiOptions): Promise<ServerList> {
    return this.api.request({ url: `/v2/retailers/:rid/branches/:bid/users/:uid/shopLists/${id}` }, options);
  }

  /** Creates, renames or deletes a list. `withCartLines` adds the products of the cart to a new list. */
  request(method: 'POST', name: string, id?: undefined, withCartLines?: boolean): Promise<{ id: number }>;
  request(method: 'PUT' | 'DELETE', name: string | undefined, id: number): Promise<unknown>;
  request(method: string, name?: string, id?: number, withCartLines?: boolean): Promise<unknown> {
    const products = withCartLines
      ? toServerItems(this.cart.getLines().filter(({ isPseudo }) => !isPseudo))
      : undefined;
    const http = {
      method,
      url: id ? `${LISTS}/${id}` : LISTS,
      ...(name !== undefined && { data: { name, ...(products && { products }) } }),
    };
    return this.api.request(http);
  }

  /**
   * Creates a list and returns its id. If it isn't known whether an earlier request has already created this list,
   * first checks that.
   */
  async create(name: string, withCartLines?: boolean): Promise<number> {
    if (this.lostList === name) {
      const { shopLists } = await this.getLists();
      const latest = shopLists.reduce((a, b) => (a.id > b.id ? a : b), { id: 0, name: '' });
      this.lostList = undefined;
      if (latest.name === name) return latest.id;
    }
    try {
      return (await this.request('POST', name, undefined, withCartLines)).id;
    } catch (error) {
      if (isOutage(error)) this.lostList = name;
      throw error;
    }
  }

  /** Adds lines to a list, or changes the list's items for the same products. */
  patchShopListItems(listId: number, lines: Entry[]): Promise<unknown> {
    const products = toServerItems(lines);
    this.events.emit(
      'cart.lines.added.to.mylist',
      products.map(({ productId }) => productId),
    );
    return this.sendItems(listId, products);
  }

  /** Saves a changed item in the background. If this fails, the shopper isn't told. */
  saveItemInBackground(listId: number, item: Entry): Promise<unknown> {
    return this.sendItems(listId, toServerItems([item]), { fireAndForgot: true });
  }

  removeItem(listId: number, { product, productId = product.productId, isCase }: Entry): Promise<unknown> {
    const url = `${LISTS}/${listId}/products/${productId}`;
    return this.api.request({ method: 'DELETE', url, params: isCase ? { iscase: true } : {} });
  }

  /**
   * Returns the lists that don't contain the product, and the names of those that do. Both are undefined if the shopper
   * has no lists.
   */
  getListsFor(productId: number, isCase?: boolean): Promise<ListsOfProduct> {
    const url = `/v1/retailers/:rid/users/:uid/shopListsWithItems/${productId}`;
    return this.api.request({ url, params: isCase ? { iscase: true } : {} });
  }

  /**
   * Adds a product to a list, and returns whether it is new there. If the result of the last try is unknown, a product
   * that is already there counts as new, because that try has probably added it.
   */
  async addProduct(listId: number, line: NewLine): Promise<boolean> {
    const [{ productId, ...data }] = toServerItems([line]);
    const url = `${LISTS}/${listId}/products/${productId}`;
    const wasLost = this.lostAddition === url;
    this.lostAddition = undefined;
    try {
      await this.api.request({ method: 'POST', url, data }, { expectedStatus: THERE_ALREADY });
    } catch (error) {
      if (isOutage(error)) this.lostAddition = url;
      if ((error as RequestError).statusCode !== THERE_ALREADY) throw error;
      if (!wasLost) return false;
    }
    this.events.emit('cart.lines.added.to.mylist', [productId]);
    return true;
  }

  private sendItems(
    listId: number,
    products: ReturnType<typeof toServerItems>,
    options?: ApiOptions,
  ): Promise<unknown> {
    const url = `/${LISTS}/${listId}/products`;
    const keepalive = !!options?.fireAndForgot;
    return this.api.request({ method: 'PATCH', url, data: { products }, keepalive }, options);
  }
}

const toServerItems = (lines: Entry[]) =>
  lines.filter(isProduct).map(({ soldBy, productPropertyValue, ...line }) => ({
    productId: line.productId ?? line.product.productId,
    quantity: convertQuantity(soldByInLists(line.product), { ...line, soldBy: soldBy || line.product.soldBy }),
    comments: line.comments,
    isCase: line.isCase,
    productPropertyValueId: line.productPropertyValueId || productPropertyValue?.id || null,
  }));

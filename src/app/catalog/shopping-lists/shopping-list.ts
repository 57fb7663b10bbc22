import { Injectable, inject } from '@angular/core';
import { Cart } from '../../cart/cart';
import { isProduct } from '../../cart/line';
import type { NewLine } from '../../cart/types';
import { Api } from '../../frame/api/api';
import { isOutage } from '../../frame/api/outage';
import type { ApiOptions, RequestError } from '../../frame/api/types';
import { Events } from '../../frame/events';
import { amountAs, listedAs } from '../../product/sale-unit';
import type { ServerListItem } from './items';

declare module '../../frame/events' {
  interface AppEvents {
    /** Products were put on a list; their catalogue-wide ids. */
    'cart.lines.added.to.mylist': (number | undefined)[];
  }
}

export interface ShopList {
  id: number;
  name: string;
  creationDate?: string;
}

/** One of them, with what is on it. */
export interface ServerList {
  name: string;
  items: ServerListItem[];
}

export interface ListsOfProduct {
  formattedNameList?: string;
  dontContainProductList?: { Id: number; Name: string }[];
}

/** What a list holds goes by an id of its own: a free text is no product of the catalogue. */
type Entry = NewLine & { productId?: number };

const THERE_ALREADY = 409;
const LISTS = 'retailers/:rid/users/:uid/shopLists';

/** The shopper's own lists. */
@Injectable({ providedIn: 'root' })
export class ShoppingList {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly events = inject(Events);
  /** The name of a list that was asked for without an answer. */
  private lostList?: string;
  /** Where a product was to be put without an answer. */
  private lostAddition?: string;

  getLists(options?: ApiOptions): Promise<{ shopLists: ShopList[] }> {
    return this.api.request({ method: 'GET', url: LISTS }, options);
  }

  getList(id: number, options?: ApiOptions): Promise<ServerList> {
    return this.api.request({ url: `/v2/retailers/:rid/branches/:bid/users/:uid/shopLists/${id}` }, options);
  }

  /** POST makes a list, with the products of the cart if asked to. */
  request(method: 'POST', name: string, id?: undefined, withCartLines?: boolean): Promise<{ id: number }>;
  request(method: 'PUT' | 'DELETE', name: string | undefined, id: number): Promise<unknown>;
  request(method: string, name?: string, id?: number, withCartLines?: boolean): Promise<unknown> {
    const products = withCartLines ? entriesOf(this.cart.getLines().filter(({ isPseudo }) => !isPseudo)) : undefined;
    const http = {
      method,
      url: id ? `${LISTS}/${id}` : LISTS,
      ...(name !== undefined && { data: { name, ...(products && { products }) } }),
    };
    return this.api.request(http);
  }

  /** Makes a list and answers its id. When the answer to that was lost, the list that there is by now is the one. */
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

  /** Puts lines on a list, or changes those that are there. */
  patchShopListItems(listId: number, lines: Entry[]): Promise<unknown> {
    const products = entriesOf(lines);
    this.events.emit(
      'cart.lines.added.to.mylist',
      products.map(({ productId }) => productId),
    );
    return this.patch(listId, products);
  }

  /** Keeps what the shopper changed of an item in passing; who waits for nothing is told of no failure. */
  changeItem(listId: number, item: Entry): Promise<unknown> {
    return this.patch(listId, entriesOf([item]), { fireAndForgot: true });
  }

  removeItem(listId: number, { product, productId = product.productId, isCase }: Entry): Promise<unknown> {
    const url = `${LISTS}/${listId}/products/${productId}`;
    return this.api.request({ method: 'DELETE', url, params: isCase ? { iscase: true } : {} });
  }

  /** The lists that lack a product, and the names of those that hold it; neither when the shopper has none. */
  getListsFor(productId: number, isCase?: boolean): Promise<ListsOfProduct> {
    const url = `/v1/retailers/:rid/users/:uid/shopListsWithItems/${productId}`;
    return this.api.request({ url, params: isCase ? { iscase: true } : {} });
  }

  /** Answers false when it is on the list already, but for a first try whose answer was lost. */
  async addProduct(listId: number, line: NewLine): Promise<boolean> {
    const [{ productId, ...data }] = entriesOf([line]);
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

  private patch(listId: number, products: ReturnType<typeof entriesOf>, options?: ApiOptions): Promise<unknown> {
    const url = `/${LISTS}/${listId}/products`;
    const keepalive = !!options?.fireAndForgot;
    return this.api.request({ method: 'PATCH', url, data: { products }, keepalive }, options);
  }
}

const entriesOf = (lines: Entry[]) =>
  lines.filter(isProduct).map(({ soldBy, productPropertyValue, ...line }) => ({
    productId: line.productId ?? line.product.productId,
    quantity: amountAs(listedAs(line.product), { ...line, soldBy: soldBy || line.product.soldBy }),
    comments: line.comments,
    isCase: line.isCase,
    productPropertyValueId: line.productPropertyValueId || productPropertyValue?.id || null,
  }));

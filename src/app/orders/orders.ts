import { Injectable } from '@angular/core';
import type { Order } from './types';

/** The shopper's orders. */
@Injectable({ providedIn: 'root' })
export class Orders {
  /** The placed order that the cart edits. */
  orderInEdit: Order | null = null;
}

import { Component, OnDestroy, OnInit, inject } from '@angular/core';
import { RawParams, UIRouterGlobals } from '@uirouter/angular';
import { FILTERS } from '../../frame/filters/filters';
import type { ApiOptions } from '../../frame/api/types';
import { Config } from '../../frame/config/config';
import { quietly } from '../../frame/quietly';
import { Reload } from '../../frame/reload';
import { Root } from '../../frame/root';
import { DELIVERY_PROVIDER_STATUS_ICONS } from '../enums';
import { Orders } from '../orders';
import type { OrderDelivery, PackageStatus } from '../types';

const ASK_EVERY = 30_000;

/**
 * The screen that tracks a delivery, without the shop's header and footer. Anybody who has the link can open it, even
 * without a login.
 */
@Component({
  selector: 'qv-shipment-tracking',
  imports: [FILTERS],
  templateUrl: './shipment-tracking.html',
  styleUrl: './shipment-tracking.scss',
})
export class ShipmentTrackingCtrl implements OnInit, OnDestroy {
  protected readonly config = inject(Config);
  private readonly orders = inject(Orders);
  private readonly reload = inject(Reload);
  protected readonly root = inject(Root);
  private readonly orderId = Number(inject(UIRouterGlobals).params['orderId']);
  private timer?: ReturnType<typeof setInterval>;
  /** Partial, because carriers may also send statuses that aren't listed here. */
  protected readonly statuses: Partial<Record<number, { NAME: string; IMAGE: string }>> =
    DELIVERY_PROVIDER_STATUS_ICONS;
  protected user?: OrderDelivery;
  protected boxesStatuses: PackageStatus[] = [];

  constructor() {
    this.root.header = this.root.footer = false;
  }

  ngOnInit(): void {
    if (!this.orderId) return this.reload.reloadAt('/');
    void this.readBoxes();
    void this.loadDeliveryOrGoHome();
    this.timer = setInterval(() => {
      void this.readBoxes({ fireAndForgot: true });
      if (!this.user) void this.loadDeliveryOrGoHome();
    }, ASK_EVERY);
  }

  ngOnDestroy(): void {
    clearInterval(this.timer);
    this.root.header = this.root.footer = true;
  }

  /** Starts again if the shopper opens the link to another order, for example from a message on their phone. */
  uiOnParamsChanged(changed: RawParams): void {
    if (changed['orderId']) this.reload.reload();
  }

  private async loadDeliveryOrGoHome(): Promise<void> {
    const asked = this.orders.getOrderDeliveryStatus(this.orderId);
    await quietly(asked.then(delivery => (delivery ? (this.user = delivery) : this.reload.reloadAt('/'))));
  }

  private async readBoxes(apiOptions?: ApiOptions): Promise<void> {
    const statuses = await quietly(this.orders.getOrderBoxesStatuses(this.orderId, apiOptions));
    this.boxesStatuses = statuses || this.boxesStatuses;
  }
}

import { Component, DestroyRef, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { ChosenArea } from '../../areas/chosen-area';
import { User } from '../../account/user';
import type { UserSettings } from '../../account/types';
import { QvDeliveryTimesService } from '../../areas/delivery-times';
import { DELIVERY_TYPES } from '../../areas/enums';
import { forgetTypedComponents } from '../../areas/typed-place';
import { Cart } from '../../cart/cart';
import { beginNextCart, orderQuantities } from '../../cart/ordered-cart';
import { outageText } from '../../frame/api/outage';
import type { RequestError } from '../../frame/api/types';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { quietly } from '../../frame/quietly';
import { staying } from '../../frame/staying';
import { task } from '../../frame/task';
import { wait } from '../../frame/wait';
import { LoadFailed } from '../../frame/widgets/load-failed';
import { Orders } from '../../orders/orders';
import { SLOT_GONE } from '../../payments/failures';
import { removeStoredDetails } from '../address/given-details';
import { ExternalCheckout, type ExternalCheckoutData } from '../external-checkout/external-checkout';
import { resumedCheckout, startOfSlotWeek } from '../external-checkout/resume';
import { OrderDraft } from '../order-draft';
import { Outcome, thankYouText } from '../outcome';
import { PROCESS } from '../step-order';
import { ShopperRecord } from '../submission/shopper-record';

const { DELIVERY, PICKUP, PICK_AND_GO, EXPRESS_DELIVERY } = DELIVERY_TYPES;

/** Shows the result of a payment in an external wallet. If the payment failed, the shopper can often try again. */
@Component({
  selector: 'external-checkout-finish',
  imports: [LoadFailed, Outcome, QvIcon, TranslatePipe],
  templateUrl: './external-checkout-finish.html',
  styles: `
    .alert {
      color: var(--error);
      font-size: 48px;
    }
  `,
})
export class ExternalCheckoutFinishCtrl {
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly destroyRef = inject(DestroyRef);
  private readonly draft = inject(OrderDraft);
  private readonly events = inject(Events);
  private readonly external = inject(ExternalCheckout);
  private readonly orders = inject(Orders);
  private readonly record = inject(ShopperRecord);
  private readonly state = inject(StateService);
  private readonly staying = staying();
  private readonly times = inject(QvDeliveryTimesService);
  private readonly users = inject(User);

  protected readonly thanksFor = thankYouText;
  private externalPaymentKey?: string;
  protected checkoutData?: ExternalCheckoutData;
  /** The shopper's account. Undefined for a guest, without a branch, or if somebody else has placed the order. */
  protected user?: UserSettings;
  protected canResumeCheckout = false;
  /** Whether loading has ended. There may still be no result. */
  protected initiated = false;
  /** Whether the result couldn't be loaded. */
  protected hasFailed = false;

  constructor() {
    this.destroyRef.onDestroy(() => {
      // Once the shopper has seen the result, it isn't needed any more. As long as there is none, the app keeps asking
      // for it.
      if (this.initiated && this.checkoutData?.response) this.deleteResult();
    });
    void this.load();
  }

  protected get orderId(): number | undefined {
    return this.checkoutData?.response?.orderId;
  }

  /**
   * Whether the back end knows the payment, but not its result. It may be notified of the result only after the shopper
   * has come back.
   */
  protected get isOpen(): boolean {
    return !!this.checkoutData && !this.checkoutData.response;
  }

  /** The text that says why there is no order. */
  protected get failureText(): string {
    const { error, code } = this.checkoutData?.response?.error ?? {};
    if (code !== 'deliveryTimeNotAvailable') return error || code || '';
    return translate(SLOT_GONE.content);
  }

  /** Opens the checkout again as the shopper left it for the payment. */
  protected readonly continueCheckout = task(async () => {
    const options = this.checkoutData!.request!.options!;
    try {
      // If the payment has succeeded meanwhile, the shopper must not pay again.
      if (this.isOpen && (await this.showNewResult())) return;
      // With the other types, the back end would find an area for a home delivery instead of the pick-and-go one.
      const types = options.deliveryMethod === PICK_AND_GO ? PICK_AND_GO : [DELIVERY, PICKUP, EXPRESS_DELIVERY];
      const { area } = await this.times.getTimes(types, {
        areaId: options.areaId,
        cartId: this.cart.serverCartId,
        startDate: startOfSlotWeek(options.deliveryTimeDate, this.times.now()),
      });
      if (this.destroyRef.destroyed) return;
      this.draft.reset(resumedCheckout(options, area));
      this.state.go(PROCESS, { method: this.draft.method });
      this.deleteResult();
    } catch (failure) {
      // The shopper can try again. If they have left this screen, they needn't know of the failure.
      if (!this.destroyRef.destroyed) void this.design.alert(outageText((failure as RequestError).statusCode));
    }
  });

  protected async load(): Promise<void> {
    const { config, external } = this;
    this.hasFailed = this.initiated = false;
    await config.waitForInit();
    const key: string | undefined = this.state.params['externalPaymentKey'];
    const [user, found] = await Promise.all([
      this.chosen.branch ? quietly(this.users.getUserSettings(!key)) : undefined,
      external.getCheckoutData(key || undefined).catch(() => void (this.hasFailed = true)),
    ]);
    if (this.destroyRef.destroyed) return;
    if (found && !found.checkoutData) return external.exitCheckoutProgress();
    this.externalPaymentKey = found?.externalPaymentKey;
    this.checkoutData = found?.checkoutData;
    const { response } = this.checkoutData ?? {};
    const isOthers = !!response?.orderId && !!response.userId && response.userId !== user?.id;
    this.user = isOthers ? undefined : user;
    this.canResumeCheckout = await this.isResumable();
    this.initiated = true;
    if (this.isOpen) return this.pollResult();
    if (!response?.orderId) return;
    await this.finishOrder(response.orderId);
  }

  private async pollResult(): Promise<void> {
    for (let pause = 2000; ; pause *= 1.2) {
      await this.staying(wait(pause));
      if (await this.showNewResult()) return;
    }
  }

  /** Asks for the result again. If the payment has ended, loads the screen's data again and returns true. */
  private async showNewResult(): Promise<boolean> {
    const key = this.externalPaymentKey;
    const found = await this.staying(quietly(this.external.getCheckoutData(key)));
    const isOver = found && (!found.checkoutData || found.checkoutData.response);
    // There is still no result, or the shopper is already returning to the payment.
    if (!isOver || key !== this.externalPaymentKey) return false;
    if (this.initiated) await this.load();
    return true;
  }

  private deleteResult(): void {
    const key = this.externalPaymentKey;
    this.externalPaymentKey = undefined;
    if (key) this.external.deleteCheckoutData(key);
  }

  /** Whether the shopper can return to the payment, because branch and cart are still the same. */
  private async isResumable(): Promise<boolean> {
    const { branch, branchAreaId } = this.chosen;
    const { options } = this.checkoutData?.request ?? {};
    if (!branch || !branchAreaId || !this.user?.id || options?.branchId !== branch.id || this.orderId) return false;
    try {
      await this.cart.init();
      return options.cartId === this.cart.serverCartId;
    } catch {
      return false;
    }
  }

  /**
   * Call this if the back end has placed the order. Drops what was entered in the checkout, and notifies the app. If
   * possible, stores the phone and address in the shopper's account. Starts a new cart if this one was ordered.
   */
  private async finishOrder(id: number): Promise<void> {
    forgetTypedComponents();
    this.orders.barcode = null;
    this.draft.reset();
    removeStoredDetails();
    const isKnown = !!this.user && !!this.chosen.branch;
    if (isKnown) this.external.replaceOwnPayment(this.externalPaymentKey!);
    const asked = isKnown ? this.orders.getOrderDetails(id, { fireAndForgot: true }) : undefined;
    // Goes on without the details of the order if they can't be loaded, because its products have to leave the cart.
    const order = (await quietly(asked)) ?? { id };
    this.events.emit('checkout', order);
    const { options } = this.checkoutData?.request ?? {};
    const ordered = options?.address;
    // The back end leaves out an `externalPlaceId` that is null. Without the null, the account would keep the place id
    // of an earlier address.
    const address = ordered && { ...ordered, externalPlaceId: ordered.externalPlaceId ?? null };
    if (isKnown && options)
      void this.record.storeOrderDetails({ ...options, address }).then(() => this.users.refresh());
    if (options?.cartId !== this.cart.serverCartId) return;
    beginNextCart(this.cart, order.lines && orderQuantities(order));
  }
}

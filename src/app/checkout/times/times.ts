import { Component, DestroyRef, DoCheck, inject } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { ChosenArea } from '../../areas/chosen-area';
import { User } from '../../account/user';
import { SeniorCitizenVerificationDialog } from '../../account/senior-citizen-verification/senior-citizen-verification-dialog';
import { DeliveryDayPickerOption } from '../../areas/delivery-day-picker-option';
import { DeliveryMode } from '../../areas/delivery-mode';
import { QvDeliveryTimesService } from '../../areas/delivery-times';
import {
  CHECKOUT_METHODS,
  DELIVERY_CHOICES,
  DELIVERY_PROVIDERS,
  DELIVERY_TIMES_TYPES,
  DELIVERY_TYPES,
  DeliveryChoice,
} from '../../areas/enums';
import { ExpressDelivery, ExpressOffer } from '../../areas/express-delivery';
import { SlotPicker } from '../../areas/slot-picker/slot-picker';
import { isSpecialShown, sortSlots } from '../../areas/slots';
import type { SlotDay, SlotSpecial, TimeSlot } from '../../areas/types';
import { Cart } from '../../cart/cart';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { FILTERS } from '../../frame/filters/filters';
import { translate } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { quietly } from '../../frame/quietly';
import { QvRadioOptions } from '../../frame/widgets/radio-options';
import { SLOT_GONE } from '../../payments/failures';
import { restoreAndPersistDetails } from '../address/given-details';
import { OrderPreferences } from '../order-preferences/order-preferences';
import { OrderDraft } from '../order-draft';
import { CheckoutDelivery } from '../process/delivery';
import { CheckoutSteps } from '../process/steps';
import { STEPS } from '../step-order';
import type { BranchArea, TimesDetails, ValidationResult } from '../types';
import { ExpressFit } from './express-fit';
import { findItemsLimitProblem } from './items-limit';
import { findChosenSlot, findChosenDay, hasFreeExpressSlot, putTypeFirst, deliveryChoicesOf, timesIn } from './slots';

const { LOCAL_DELIVERY, SHIPPING } = DELIVERY_CHOICES;
const { REGULAR, DELIVERY_WITHIN_DAYS, EXPRESS_DELIVERY } = DELIVERY_TIMES_TYPES;
const { DELIVERY } = CHECKOUT_METHODS.VALUES;
const DAY = 86_400_000;

/** The checkout step in which the shopper chooses the time of the delivery or pickup. */
@Component({
  selector: 'checkout-times',
  imports: [DeliveryDayPickerOption, FILTERS, FormsModule, OrderPreferences, QvIcon, QvRadioOptions, SlotPicker],
  templateUrl: './times.html',
  styleUrl: './times.scss',
  host: { class: 'stack' },
})
export class CheckoutTimesCtrl implements DoCheck {
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  protected readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly destroyRef = inject(DestroyRef);
  private readonly expressDelivery = inject(ExpressDelivery);
  private readonly fit = inject(ExpressFit);
  private readonly mode = inject(DeliveryMode);
  private readonly seniors = inject(SeniorCitizenVerificationDialog);
  private readonly times = inject(QvDeliveryTimesService);
  protected readonly delivery = inject(CheckoutDelivery);
  protected readonly draft = inject(OrderDraft);
  private readonly steps = inject(CheckoutSteps);
  protected readonly user = inject(User);

  protected readonly ways = [LOCAL_DELIVERY, SHIPPING].map(id => ({ id }));
  protected readonly wayName = ({ id }: { id: DeliveryChoice }) => translate(id);
  protected readonly details: TimesDetails = (this.draft.timesDetails ??= {});
  /** The days to choose from. */
  protected timesSlots: SlotDay[] = [];
  protected isDeliveryWithinDaysOnly = false;
  /** Express delivery, if it is available now. The slot picker shows it before the days. */
  protected express?: ExpressOffer;
  protected readonly goneText = SLOT_GONE.content;
  /**
   * Whether this step has shown the notice that the chosen time is gone. Its space then stays, so that nothing moves
   * when the notice disappears.
   */
  protected wasTimeGone = false;
  /** Whether the shopper has tried to continue, so that problems are shown. */
  protected isSent = false;
  /**
   * The slot or shipping option that was chosen when `ngDoCheck` last ran, as JSON text. If another one is chosen now,
   * the fee in the cart has to be updated.
   */
  private charged?: string;

  constructor() {
    const { details, draft } = this;
    const given = restoreAndPersistDetails(() => ({
      times: { ...details, branchArea: undefined, method: draft.method },
    }));
    const { method, ...kept } = given.times ?? {};
    if (method === draft.method) Object.assign(details, { ...kept, ...details });
    if (draft.addressDetails) this.start();
    else void this.steps.goTo(STEPS.ADDRESS, { isCorrection: true });
  }

  /**
   * Updates the fee in the cart when another time is chosen. Done here, because the choice can change in many places.
   */
  ngDoCheck(): void {
    // Compares the content, because slots that are loaded again are new objects.
    const chosen = this.chosenTime ? JSON.stringify(this.chosenTime) : undefined;
    if (chosen && chosen !== this.charged) {
      void this.delivery.addDeliveryProduct();
      this.details.isTimeGone = false;
    }
    this.charged = chosen;
    this.wasTimeGone ||= this.mustChooseAgain;
  }

  /** Whether the wanted slot isn't available, but there are other slots to choose from. */
  private get mustChooseAgain(): boolean {
    return !!this.details.isTimeGone && this.timesSlots.some(({ times }) => times?.length);
  }

  private get chosenTime() {
    return this.isShipping ? this.details.deliveryDay : this.details.deliveryTime;
  }

  private start(): void {
    this.steps.registerStepAndShowTerms({
      validateView: () => this.validateView(),
      takeNewTimes: () => this.restoreChoice(),
      counted: { step: 3, option: 'time slot' },
    });
    void this.restoreChoice();
    void this.cart.save();
  }

  /** Selects the area, day and slot that the shopper chose before, if they are still available. */
  private async restoreChoice(): Promise<void> {
    const { details } = this;
    const { areas } = this.delivery;
    const known = details.branchArea ?? this.delivery.first;
    const entry =
      areas.find(({ area }) => area.id === known?.area.id) ??
      (areas.length ? (this.delivery.getAreaByConfigAreaId() ?? areas[0]) : known);
    details.branchArea = entry;
    await this.loadUntilChosenDay();
    if (this.destroyRef.destroyed) return;
    if (entry) {
      const again = findChosenSlot(details, entry);
      if (details.deliveryTime && !again.deliveryTime) details.isTimeGone = !this.isShipping;
      const deliveryDay = details.isTimeGone ? findChosenDay(details, entry) : undefined;
      Object.assign(details, { deliveryDay, deliveryTime: undefined }, again);
      // In express mode, the shopper wants an express slot. If there is none, they have to choose a later slot
      // themselves.
      const isExpressWanted = this.mode.isExpress && this.draft.method === DELIVERY && !details.deliveryTime;
      if (isExpressWanted && !hasFreeExpressSlot(entry.times)) details.isTimeGone = true;
    }
    this.setUpArea();
  }

  /** Loads more days until the chosen one is among them. At first, only the next few days are loaded. */
  private async loadUntilChosenDay(): Promise<void> {
    const { branchArea, deliveryDay, deliveryTime } = this.details;
    const days = branchArea?.times?.localDelivery?.[REGULAR];
    const date = deliveryTime && deliveryDay?.date;
    if (!days?.length || !date) return;
    while (new Date(days.at(-1)!.date) < new Date(date) && (await this.loadMoreDays(days)));
  }

  protected onBranchAreaChange(area: BranchArea): void {
    Object.assign(this.details, { branchArea: area, deliveryDay: undefined, deliveryTime: undefined });
    this.setUpArea();
  }

  private setUpArea(): void {
    const { details } = this;
    const { area, times } = details.branchArea ?? {};
    const ways = deliveryChoicesOf(times);
    details.dualMode = ways.length > 1;
    this.isDeliveryWithinDaysOnly = false;
    if (!area || !ways.length) {
      this.express = undefined;
      this.timesSlots = this.times.timesObject()[REGULAR]!;
      return;
    }
    if (!details.deliveryChoice || !ways.includes(details.deliveryChoice)) details.deliveryChoice = ways[0];
    this.changeTimeChoice();
    // Don't move the shopper to an area that accepts fewer products than the cart contains.
    if (!this.itemsLimitProblem) this.chosen.setAreaOfOrder(area);
    // An area for scheduled deliveries may also offer an express slot. A shopper who has chosen it stays in express
    // mode.
    if (details.deliveryTime?.type !== EXPRESS_DELIVERY || area.deliveryTypeId === DELIVERY_TYPES.EXPRESS_DELIVERY)
      this.delivery.switchShopMode(area.deliveryTypeId);
  }

  private get itemsLimitProblem(): ValidationResult | undefined {
    return findItemsLimitProblem(this.details.branchArea, this.chosen, this.cart);
  }

  protected get isShipping(): boolean {
    return this.details.deliveryChoice === SHIPPING;
  }

  protected chooseWay(way?: DeliveryChoice): void {
    if (!way || way === this.details.deliveryChoice) return;
    Object.assign(this.details, { deliveryChoice: way, deliveryDay: undefined, deliveryTime: undefined });
    this.changeTimeChoice();
  }

  /** If the order is shipped, selects the first shipping option by default. Otherwise, shows the slots. */
  protected changeTimeChoice(): void {
    if (this.isShipping) this.details.deliveryDay ??= this.details.branchArea!.times!.shipping![0];
    else void this.showSlots();
  }

  private async showSlots(): Promise<void> {
    const { details, config } = this;
    const { area, times } = details.branchArea!;
    const local = times?.localDelivery ?? {};
    const { id, isDeliveryWithinDaysByTag, twoHourLaw } = config.retailer!;
    const request = { deliveryTimesObj: local, areaId: area.id, retailerId: id, isDeliveryWithinDaysByTag };
    const isWithinDaysOnly = await this.times.isDeliveryWithinDaysOnly(request).catch(() => false);
    // The shopper may have chosen another area or shipping during the request, or have left the step.
    if (this.destroyRef.destroyed || details.branchArea?.area !== area || this.isShipping) return;

    const days = local[REGULAR]?.length ? local[REGULAR] : this.times.timesObject({}, local, 1)[REGULAR]!;
    this.isDeliveryWithinDaysOnly = isWithinDaysOnly;
    sortSlots(days, !!twoHourLaw && this.draft.isDelivery);
    const [first] = days;
    first.times ??= [];
    const withinDays = local[DELIVERY_WITHIN_DAYS] && putTypeFirst(first, local[DELIVERY_WITHIN_DAYS]);
    if (withinDays && isWithinDaysOnly) Object.assign(details, { deliveryDay: first, deliveryTime: withinDays });
    const quick = local[this.fit.expressType];
    if (quick && !quick.isFull) {
      const slot = putTypeFirst(first, quick);
      slot.disabled = !!this.fit.findProblem(slot);
    }
    this.timesSlots = days;
    this.express = this.expressDelivery.findOffer(days, area);
    if (!this.express) return;
    const { day: deliveryDay, slot: deliveryTime, isWanted } = this.express;
    this.express.isOnly = area.deliveryTypeId === DELIVERY_TYPES.EXPRESS_DELIVERY;
    // The slot picker has a separate button for express delivery. If the express slot was chosen, sets the day of the
    // express offer, so that this button is shown as chosen.
    if (isWanted && details.deliveryTime?.id === deliveryTime.id) Object.assign(details, { deliveryDay, deliveryTime });
  }

  /** Shows an alert that tells why the slot isn't available for this cart. */
  protected onDisabledOptionSelected(slot: TimeSlot): void {
    const content = this.fit.findProblem(slot);
    if (content) void this.design.alert({ content, buttonText: 'OK' });
  }

  /** Called when the last day comes into view. Loads more days. */
  protected async getDeliveryTimes(): Promise<void> {
    if (!this.isShipping) await this.loadMoreDays(this.timesSlots);
  }

  /** Loads the days that follow the last one, and adds them to `days`. Returns whether there were any. */
  private async loadMoreDays(days: SlotDay[]): Promise<boolean> {
    const ahead = this.config.retailer!.deliveryCustomerDisplayDays;
    const last = days.at(-1);
    if (!ahead) return false;
    const today = Math.floor(this.times.now().getTime() / DAY) * DAY;
    const start = last ? new Date(last.date).getTime() + DAY : today;
    if (start >= today + ahead * DAY) return false;
    const { branchArea } = this.details;
    const answer = await quietly(this.delivery.getMoreTimes(new Date(start)));
    if (!answer || this.destroyRef.destroyed || branchArea !== this.details.branchArea || last !== days.at(-1))
      return false;
    const listed = answer.area.areas?.find(({ id }) => id === branchArea?.area.id);
    const more = (listed ? timesIn(listed) : answer.times)?.localDelivery?.[REGULAR] ?? [];
    days.push(...sortSlots(more, !!this.config.retailer!.twoHourLaw && this.draft.isDelivery));
    return more.length > 0;
  }

  protected readonly isSpecialShown = (special: SlotSpecial): boolean => isSpecialShown(this.config, special);

  protected async showSeniorCitizen(): Promise<void> {
    await quietly(this.seniors.show());
    const { isSeniorCitizen } = await this.user.getUserSettings(true);
    if (!isSeniorCitizen || this.destroyRef.destroyed) return;
    await this.delivery.refreshDeliveryTimes();
    if (!this.destroyRef.destroyed) await this.restoreChoice();
  }

  /** The extra field for deliveries that the retailer arranges manually. Undefined if there is none. */
  protected get carrierInput() {
    const { deliveryProviderId, providerExtraData } = this.details.branchArea?.area ?? {};
    const isAsked = deliveryProviderId === DELIVERY_PROVIDERS.MANUAL && providerExtraData?.showShippingInputAtCheckout;
    return isAsked ? providerExtraData : undefined;
  }

  /** Returns the fee of a delivery that has no fixed slot, but arrives within some days. Returns 0 if it is free. */
  protected priceOf({ deliveryFeeForEntireDay, deliveryTimePrice }: TimeSlot): number {
    const { deliveryAreaPrice } = this.details.branchArea?.area ?? {};
    return deliveryFeeForEntireDay?.retailerProductPrice || deliveryTimePrice || deliveryAreaPrice || 0;
  }

  protected get codeProblem(): string | undefined {
    const { isShippingInputRequired, shippingInputTitle = '' } = this.carrierInput ?? {};
    const isMissing = isShippingInputRequired && !this.details.shippingCarrierCode?.trim();
    return isMissing ? translate('required error').replace('{{name}}', () => shippingInputTitle) : undefined;
  }

  private validateView(): ValidationResult | undefined {
    this.isSent = true;
    if (this.codeProblem) return { selector: '#carrier_code' };
    if (this.itemsLimitProblem) return this.itemsLimitProblem;
    if (this.chosenTime) return undefined;
    const kind = this.draft.isDelivery ? 'delivery' : 'pickup';
    return { msg: this.mustChooseAgain ? this.goneText : `Sorry, no available ${kind} time slots` };
  }
}

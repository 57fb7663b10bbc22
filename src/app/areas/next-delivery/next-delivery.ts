import { NgTemplateOutlet } from '@angular/common';
import { Component, DestroyRef, ElementRef, Injector, NgZone, afterNextRender, inject } from '@angular/core';
import { ChosenArea, storedAreaId } from '../chosen-area';
import { UpcomingDelivery } from '../upcoming-delivery';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { Cart } from '../../cart/cart';
import { Config } from '../../frame/config/config';
import type { ByLanguage } from '../../frame/config/settings';
import { MDesign } from '../../frame/dialogs/m-design';
import { RETAILER_STATUSES } from '../../frame/enums';
import { Events } from '../../frame/events';
import { WrittenPipe } from '../../frame/filters/dates';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { tryParseJson } from '../../frame/json';
import { idle } from '../../frame/later';
import { quietly } from '../../frame/quietly';
import { FRESH_MS, onReturnOrReconnect } from '../../frame/when-back';
import { QvDeliveryAreasService } from '../delivery-areas';
import { DeliveryMode } from '../delivery-mode';
import { DeliveryNoSlots } from '../delivery-no-slots-popup/delivery-no-slots';
import { NextDeliveryTime, QvDeliveryTimesService } from '../delivery-times';
import { CHOOSE_AREA_EVENT, DELIVERY_TIMES_TYPES, DELIVERY_TYPES } from '../enums';
import type { AreaSlots, NextDelivery } from '../next-slot';
import type { TimeSlot } from '../types';

declare module '../../frame/events' {
  interface AppEvents {
    'user.fetchArea.finish': void;
    /** Emitted together with "user.fetchArea.finish". Nothing listens to this event yet. */
    'nextDelivery.toggle': void;
  }
}

const DAY_MS = 86_400_000;

/** Whether the shopper was told that there are no deliveries today. They are told only once until the page reloads. */
let hasToldNoDeliveriesToday = false;

/** A strip with the next delivery or pickup. A tap opens a panel with the slots of the coming days. */
@Component({
  selector: 'next-delivery',
  imports: [NgTemplateOutlet, QvIcon, TranslatePipe, WrittenPipe],
  templateUrl: './next-delivery.html',
  styleUrl: './next-delivery.scss',
  host: { '[hidden]': 'isEmpty', '(document:keydown.escape)': 'close()' },
})
export class NextDeliveryWidget {
  private readonly areas = inject(QvDeliveryAreasService);
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly delivery = inject(DeliveryMode);
  private readonly destroyRef = inject(DestroyRef);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);
  private readonly mDesign = inject(MDesign);
  private readonly noSlots = inject(DeliveryNoSlots);
  private readonly session = inject(Session);
  private readonly times = inject(QvDeliveryTimesService);
  private readonly user = inject(User);
  private readonly zone = inject(NgZone);
  protected readonly config = inject(Config);
  protected readonly upcoming = inject(UpcomingDelivery);
  protected readonly types = DELIVERY_TIMES_TYPES;

  protected nextDelivery: NextDelivery = {};
  private loads = 0;
  /** If the shopper returns to the app after this time, the slots are loaded again. */
  private freshUntil = 0;
  private midnight?: ReturnType<typeof setTimeout>;
  protected showMoreDetails = false;
  protected selectedDeliveryType?: string;
  protected shownAreas: (AreaSlots & { id: string })[] = [];
  private disclaimers: ByLanguage = {};
  protected disclaimerColor: { backgroundColor?: string; textColor?: string } = {};

  constructor() {
    const { destroyRef, element, zone } = this;
    this.events.on('config.branchAreaId.set', () => void this.load(), destroyRef);
    this.events.on('login', () => void this.load(), destroyRef);
    const closeOutside = ({ type, target }: Event) => {
      if (!this.showMoreDetails || element.contains(target as Node)) return;
      // A tap on a text in the panel moves the focus to an element that contains the panel. Keep the panel open in this
      // case.
      if (type === 'focusin' && (target as Node).contains(element)) return;
      zone.run(() => (this.showMoreDetails = false));
    };
    const signs = ['click', 'focusin'] as const;
    // These listeners are called on every tap in the app, so keep them outside the zone.
    zone.runOutsideAngular(() => signs.forEach(sign => document.addEventListener(sign, closeOutside, true)));
    onReturnOrReconnect(() => this.reloadIfOld());
    destroyRef.onDestroy(() => {
      signs.forEach(sign => document.removeEventListener(sign, closeOutside, true));
      clearTimeout(this.midnight);
    });
    void this.load();
  }

  /**
   * Whether to show a placeholder, because slots are loading. If older slots are known, these stay visible instead.
   */
  protected get isWaiting(): boolean {
    return this.upcoming.fetchingUserArea && !this.next && !this.delivery.isExpress;
  }

  /** Whether there is nothing to show. False while slots are loading, so that the placeholder is visible. */
  protected get isEmpty(): boolean {
    const isKnown = !this.upcoming.fetchingUserArea;
    return isKnown && !this.isShown && !this.shouldShowDisclaimer() && !this.upcoming.noAvailableDeliverySlots;
  }

  protected get next(): TimeSlot | undefined {
    return this.nextDelivery.times?.[0];
  }

  protected get isShown(): boolean {
    const { delivery, pickup } = this.config.retailer ?? {};
    return !!this.next && !!(delivery || pickup) && !this.delivery.isExpress;
  }

  protected get isPickup(): boolean {
    return this.nextDelivery.currentNextDeliveryTypeId === DELIVERY_TYPES.PICKUP;
  }

  protected get disclaimer(): string | undefined {
    const { retailer, language } = this.config;
    if (!retailer?.settings.isEnableDeliveryDisclaimerPopUp) return undefined;
    return this.disclaimers[language.id] || 'delivery_disclaimer_default_text';
  }

  protected shouldShowDisclaimer(): boolean {
    return !!this.disclaimer && !this.delivery.isExpress && !this.showMoreDetails;
  }

  /**
   * Returns the start time to show for a slot. If the retailer promises the delivery within two hours after the start
   * (`twoHourLaw`), this is `fromDisplay`, if the slot has one.
   */
  protected visibleStart(slot: TimeSlot): string | undefined {
    return (this.config.retailer?.twoHourLaw && slot.fromDisplay) || slot.from;
  }

  protected toggleMoreDetails(): void {
    if (!this.next) return;
    this.showMoreDetails = !this.showMoreDetails;
    const more = () => this.element.querySelector('.more');
    afterNextRender(() => more()?.scrollIntoView({ block: 'nearest', behavior: 'smooth' }), {
      injector: this.injector,
    });
  }

  protected close(): void {
    if (!this.showMoreDetails) return;
    this.showMoreDetails = false;
    const head = this.element.querySelector<HTMLElement>('.head');
    if (this.element.contains(document.activeElement)) head?.focus({ preventScroll: true });
  }

  protected setCurrentMoreSlots(areasSlots: Record<number, AreaSlots> | undefined, type: string): void {
    this.times.setNextDeliveryCurrentSlots(this.nextDelivery, areasSlots, type);
    this.selectedDeliveryType = type;
    this.shownAreas = Object.entries(this.nextDelivery.currentMoreSlots?.areas ?? {}).map(([id, area]) => ({
      id,
      ...area,
    }));
  }

  protected deliveryNoAvailableSlotsPopup(): void {
    void this.noSlots.showDeliveryNoAvailableSlotsPopup(true);
  }

  private reloadIfOld(): void {
    if (Date.now() >= this.freshUntil) void this.load(true);
  }

  private async load(isAgain = false): Promise<void> {
    const { config } = this;
    const load = ++this.loads;
    const nextDelivery: NextDelivery = {};
    this.upcoming.fetchingUserArea = true;
    try {
      await config.waitForInit();
      // Let the products load first.
      await idle();
      const { settings } = config.retailer!;
      this.disclaimers = tryParseJson(settings.deliveryDisclaimerPopUpMessage, {});
      this.disclaimerColor = tryParseJson(settings.deliveryDisclamerPopupColor, {});
      // If this device has no area, use the one in the shopper's account.
      if (!this.chosen.branchAreaId && this.session.getUserLoginData()) await quietly(this.user.getUserSettings());
      // Without a branch the request would wait until the shopper has chosen one.
      const area = this.chosen.branch && this.chosen.getBranchArea();
      const found =
        this.chosen.branch && (await this.times.getNextDeliveryTimes(nextDelivery, area, this.cart.serverCartId));
      // If `found.area` is missing, a request has failed, and some slots may be missing. `applyTimeAndScheduleReload`
      // could then wrongly tell the shopper that there are no deliveries today.
      if (found?.area && load === this.loads) this.applyTimeAndScheduleReload(found, found.area);
      // If the slots can't be loaded again, keep the previous ones.
      else if (isAgain) Object.assign(nextDelivery, this.nextDelivery);
    } catch (error) {
      console.error(error);
      nextDelivery.times = [];
    }
    // Drop the result if a newer request has been sent, for example because the area has changed.
    if (load !== this.loads) return;
    this.nextDelivery = nextDelivery;
    this.upcoming.fetchingUserArea = false;
    this.events.emit('user.fetchArea.finish');
    this.events.emit('nextDelivery.toggle');
    const type = this.isPickup ? '2' : '1';
    if (nextDelivery.moreSlotsTypes?.length) this.setCurrentMoreSlots(nextDelivery.moreSlots?.[type], type);
  }

  private applyTimeAndScheduleReload(
    { nextTime, noAvailableDeliverySlots }: NextDeliveryTime,
    { id, name, deliveryAreaPrice }: NonNullable<NextDeliveryTime['area']>,
  ): void {
    const now = this.times.now().getTime();
    const toMidnight = DAY_MS - (now % DAY_MS);
    // The loaded slots are out of date at midnight, or when the next slot begins.
    const toStart = Date.parse(nextTime?.from ?? '') - now;
    const holds = toStart > 0 ? Math.min(toStart, toMidnight) : toMidnight;
    this.freshUntil = Date.now() + Math.min(FRESH_MS, holds);
    clearTimeout(this.midnight);
    // If the app is hidden when the timer ends, the slots are loaded when the shopper returns. The timer runs outside
    // the zone, because Angular would count the app as busy until midnight otherwise.
    const renew = () => document.hidden || this.zone.run(() => this.reloadIfOld());
    const isLeft = this.destroyRef.destroyed;
    if (!isLeft) this.midnight = this.zone.runOutsideAngular(() => setTimeout(renew, holds));
    this.chosen.deliveryAreaPrice = deliveryAreaPrice;
    void this.areas.getChooseAreaEvent().then(event => {
      const stored = storedAreaId() || id;
      if (event === CHOOSE_AREA_EVENT.NONE && stored === id) this.chosen.setBranchArea(id, name);
    });
    if (!nextTime?.isToday && nextTime?.type !== DELIVERY_TIMES_TYPES.DELIVERY_WITHIN_HOURS)
      this.alertNoDeliveriesToday();
    this.upcoming.noAvailableDeliverySlots = noAvailableDeliverySlots;
  }

  private alertNoDeliveriesToday(): void {
    const { retailer, preventDialogsOnLoad } = this.config;
    const markup = retailer?.settings.noDeliveriesTodayText?.trim();
    const isForAll = retailer?.status === RETAILER_STATUSES.ACTIVE;
    if (hasToldNoDeliveriesToday || !markup || preventDialogsOnLoad) return;
    if (!isForAll && !this.session.getUserLoginData()) return;
    hasToldNoDeliveriesToday = true;
    void this.mDesign.alert({ markup });
  }
}

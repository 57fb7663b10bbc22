import { Component, DestroyRef, ElementRef, inject } from '@angular/core';
import { Session } from '../../../account/session';
import { DeliveryMode } from '../../../areas/delivery-mode';
import { isOutage } from '../../../frame/api/outage';
import { Config } from '../../../frame/config/config';
import { Retailer } from '../../../frame/config/retailer';
import type { RetailerSettings } from '../../../frame/config/types';
import { Events } from '../../../frame/events';
import { plainText } from '../../../frame/filters/plain-text';
import { mayAutoAdvance } from '../../../frame/motion';
import { quietly } from '../../../frame/quietly';
import { onReturnOrReconnect } from '../../../frame/when-back';
import { IconButton } from '../../../frame/widgets/icon-button';
import { isOrderOpen } from '../../../orders/edit/edit-policy';
import { Orders } from '../../../orders/orders';
import { MessageText } from './message-text';
import { OpenOrder } from './open-order';

type Message = NonNullable<RetailerSettings['homePageMessages']>[number];

const FLIP_EVERY = 6000;
/**
 * After an outage, the app waits this long before it requests the shopper's open order again, in milliseconds. The
 * delay is short, because shoppers who don't see their order may order again.
 */
const ASK_AGAIN_AFTER = 5000;
/** Whether the shopper has closed the message. Until the page reloads, it only appears together with an open order. */
let isClosed = false;

/**
 * The box at the top of the home screen, with the shopper's open order or a message from the retailer. If there are
 * both, they alternate.
 */
@Component({
  selector: 'home-page-bubble',
  imports: [IconButton, MessageText, OpenOrder],
  templateUrl: './home-page-bubble.html',
  styleUrl: './home-page-bubble.scss',
})
export class HomePageBubble {
  private readonly config = inject(Config);
  protected readonly delivery = inject(DeliveryMode);
  private readonly destroyRef = inject(DestroyRef);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly orders = inject(Orders);
  private readonly retailer = inject(Retailer);
  private readonly session = inject(Session);

  /** Whether a placeholder reserves space, because the order is still loading. */
  protected isWaiting = false;
  protected readonly hadOrder = this.orders.hadOpenOrder;
  protected hasOrder = false;
  protected hpMessages: Record<number, Message> = {};
  /** If there are both an order and a message, this tells which is visible: 0 is the order, 1 the message. */
  protected currentNum = 0;
  private timer?: ReturnType<typeof setTimeout>;
  private timesAsked = 0;
  private nextTry?: ReturnType<typeof setTimeout>;
  private startX = 0;

  constructor() {
    const { destroyRef } = this;
    const events = inject(Events);
    const refresh = () => void this.loadOrderAndMessage();
    const refreshWithPlaceholder = () => void this.loadOrderAndMessage(true);
    events.on('login', refreshWithPlaceholder, destroyRef);
    const hideOrderAndRefresh = () => {
      this.hasOrder = false;
      refresh();
    };
    events.on('logout', hideOrderAndRefresh, destroyRef);
    events.on('orders.cancelOrder', hideOrderAndRefresh, destroyRef);
    events.on('editOrder.polling', order => isOrderOpen(order) || hideOrderAndRefresh(), destroyRef);
    // Another device may have placed an order meanwhile. An order that is already shown updates itself.
    onReturnOrReconnect(() => this.hasOrder || refresh());
    destroyRef.onDestroy(() => {
      clearTimeout(this.timer);
      clearTimeout(this.nextTry);
    });
    refreshWithPlaceholder();
  }

  protected get message(): Message | undefined {
    const message = this.hpMessages[this.config.language.id];
    return message?.title || message?.text ? message : undefined;
  }

  /** The message's text without its markup. Shown until the code for the markup is loaded. */
  protected get plainMessageText(): string {
    return plainText(this.message?.text ?? '');
  }

  /**
   * Whether this box contains an open order, even if the message is visible at the moment. Also true while the order is
   * loading, if the shopper had an open order the last time.
   */
  get showsOrder(): boolean {
    return this.hasOrder || (this.isWaiting && this.hadOrder);
  }

  protected get showBubble(): boolean {
    return this.hasOrder || (!!this.message && !isClosed);
  }

  /**
   * Shows the message instead of the order, or the reverse. As there are only two, "Previous" and "Next" do the same.
   */
  protected switchOrderAndMessage(): void {
    this.currentNum = 1 - this.currentNum;
    this.restartSwitchTimer();
  }

  protected close(): void {
    isClosed = true;
  }

  protected startSwipe(event: TouchEvent): void {
    this.startX = event.changedTouches[0].clientX;
  }

  protected switchIfSwiped(event: TouchEvent): void {
    const isSwipe = Math.abs(event.changedTouches[0].clientX - this.startX) > 40;
    if (isSwipe && this.hasOrder && this.message) this.switchOrderAndMessage();
  }

  private async loadOrderAndMessage(keepsRoom = this.isWaiting): Promise<void> {
    clearTimeout(this.nextTry);
    const time = ++this.timesAsked;
    // Whether the response is out of date: a newer request has been sent, or the shopper has left the screen.
    const isOutdated = () => this.destroyRef.destroyed || time !== this.timesAsked;
    const asked = this.session.getUserLoginData() && this.orders.getLastOrder({ fireAndForgot: true });
    quietly(asked);
    this.isWaiting = keepsRoom && !!asked && !this.showBubble;
    try {
      // Doesn't wait if the settings are cached, because a message that appears later moves everything below it.
      const retailer = this.retailer.latestSettings ?? (await this.retailer.getRetailerSettings());
      const messages = retailer.homePageMessages ?? [];
      this.hpMessages = Object.fromEntries(messages.map(message => [message.languageId, message]));
      const order = asked && (await asked);
      const isOpen = !!order && isOrderOpen(order) && !!this.session.getUserLoginData();
      if (isOutdated()) return;
      if (isOpen) this.orders.lastOrder = order;
      if (asked) this.orders.hadOpenOrder = isOpen;
      this.hasOrder = isOpen;
      this.restartSwitchTimer();
    } catch (error) {
      if (isOutdated()) return;
      clearTimeout(this.nextTry);
      if (isOutage(error)) this.nextTry = setTimeout(() => void this.loadOrderAndMessage(), ASK_AGAIN_AFTER);
    }
    this.isWaiting = false;
  }

  private restartSwitchTimer(): void {
    clearTimeout(this.timer);
    if (!this.hasOrder || !this.message) return;
    this.timer = setTimeout(
      () => (mayAutoAdvance(this.element) ? this.switchOrderAndMessage() : this.restartSwitchTimer()),
      FLIP_EVERY,
    );
  }
}

import { Component, DestroyRef, ElementRef, inject } from '@angular/core';
import { Session } from '../../../account/session';
import { DeliveryMode } from '../../../areas/delivery-mode';
import { isOutage } from '../../../frame/api/outage';
import { Config } from '../../../frame/config/config';
import { Retailer } from '../../../frame/config/retailer';
import type { RetailerSettings } from '../../../frame/config/types';
import { Events } from '../../../frame/events';
import { mayTurn } from '../../../frame/motion';
import { quietly } from '../../../frame/quietly';
import { whenBack } from '../../../frame/when-back';
import { IconButton } from '../../../frame/widgets/icon-button';
import { isOrderOpen } from '../../../orders/edit/edit-policy';
import { Orders } from '../../../orders/orders';
import { MessageText } from './message-text';
import { OpenOrder } from './open-order';

type Message = NonNullable<RetailerSettings['homePageMessages']>[number];

const FLIP_EVERY = 6000;
/** After an answer that didn't come: who doesn't see the order believes that there is none, and orders again. */
const ASK_AGAIN_AFTER = 5000;
/** The shopper has closed the message, until the app opens again. */
let isClosed = false;

/** What the home screen says first: the shopper's open order and the retailer's message, in turn. */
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

  /** For the shopper's order, so that nothing moves when it comes. */
  protected isWaiting = false;
  protected readonly hadOrder = this.orders.hadOpenOrder;
  protected hasOrder = false;
  protected hpMessages: Record<number, Message> = {};
  /** 0 the order, 1 the message. */
  protected currentNum = 0;
  private timer?: ReturnType<typeof setTimeout>;
  private timesAsked = 0;
  private nextTry?: ReturnType<typeof setTimeout>;
  private startX = 0;

  constructor() {
    const { destroyRef } = this;
    const events = inject(Events);
    const refresh = () => void this.refresh();
    const keepRoom = () => void this.refresh(true);
    events.on('login', keepRoom, destroyRef);
    const lose = () => {
      this.hasOrder = false;
      refresh();
    };
    events.on('logout', lose, destroyRef);
    events.on('orders.cancelOrder', lose, destroyRef);
    events.on('editOrder.polling', order => isOrderOpen(order) || lose(), destroyRef);
    // Another device may have ordered meanwhile. The order that shows asks by itself.
    whenBack(() => this.hasOrder || refresh());
    destroyRef.onDestroy(() => {
      clearTimeout(this.timer);
      clearTimeout(this.nextTry);
    });
    keepRoom();
  }

  protected get message(): Message | undefined {
    return this.hpMessages[this.config.language.id];
  }

  /** What the message says, line by line, until its markup can be shown. */
  protected get words(): string | null {
    const lines = (this.message?.text ?? '').replace(/\s+/g, ' ').replace(/<br\b|<\/(p|div|li|h\d)>/gi, '\n$&');
    return new DOMParser().parseFromString(lines, 'text/html').body.textContent;
  }

  /** The shopper's order is here, or on its way as far as can be told. */
  get showsOrder(): boolean {
    return this.hasOrder || (this.isWaiting && this.hadOrder);
  }

  protected get showBubble(): boolean {
    return this.hasOrder || (!!this.message && !isClosed);
  }

  /** With two pages, forward and back are the same step. */
  protected flip(): void {
    this.currentNum = 1 - this.currentNum;
    this.restart();
  }

  protected close(): void {
    isClosed = true;
  }

  protected grab(event: TouchEvent): void {
    this.startX = event.changedTouches[0].clientX;
  }

  protected release(event: TouchEvent): void {
    const isSwipe = Math.abs(event.changedTouches[0].clientX - this.startX) > 40;
    if (isSwipe && this.hasOrder && this.message) this.flip();
  }

  private async refresh(keepsRoom = this.isWaiting): Promise<void> {
    clearTimeout(this.nextTry);
    const time = ++this.timesAsked;
    // What is asked later may be answered sooner.
    const isOld = () => this.destroyRef.destroyed || time !== this.timesAsked;
    const asked = this.session.getUserLoginData() && this.orders.getLastOrder({ fireAndForgot: true });
    quietly(asked);
    this.isWaiting = keepsRoom && !!asked && !this.showBubble;
    try {
      // At once where that can be, as the screen below it would move.
      const retailer = this.retailer.current ?? (await this.retailer.getRetailerSettings());
      const messages = retailer.homePageMessages ?? [];
      this.hpMessages = Object.fromEntries(messages.map(message => [message.languageId, message]));
      const order = asked && (await asked);
      const isOpen = !!order && isOrderOpen(order) && !!this.session.getUserLoginData();
      if (isOld()) return;
      if (isOpen) this.orders.lastOrder = order;
      if (asked) this.orders.hadOpenOrder = isOpen;
      this.hasOrder = isOpen;
      this.restart();
    } catch (error) {
      if (isOld()) return;
      clearTimeout(this.nextTry);
      if (isOutage(error)) this.nextTry = setTimeout(() => void this.refresh(), ASK_AGAIN_AFTER);
    }
    this.isWaiting = false;
  }

  private restart(): void {
    clearTimeout(this.timer);
    if (!this.hasOrder || !this.message) return;
    this.timer = setTimeout(() => (mayTurn(this.element) ? this.flip() : this.restart()), FLIP_EVERY);
  }
}

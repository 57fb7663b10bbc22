import { DestroyRef, Injectable, inject } from '@angular/core';
import { StateService, Transition, TransitionService, UIRouterGlobals } from '@uirouter/angular';
import { User } from '../../account/user';
import { ShippingTermsPopup } from '../../cart/shipping-terms-popup/shipping-terms-popup';
import { MDesign } from '../../frame/dialogs/m-design';
import { quietly } from '../../frame/quietly';
import { Address } from '../../frame/routing/address';
import { moving } from '../../frame/routing/giving-way';
import { PROCESS, STEPS, checkoutViewIndex } from '../step-order';
import { tellProblem } from '../tell-problem';
import type { CheckoutStep, ValidationResult } from '../types';

/**
 * Leads through the steps of the checkout. A step says what the buttons do as long as it is on the screen:
 *
 *     private readonly steps = inject(CheckoutSteps);
 *
 *     ngOnInit(): void {
 *       this.steps.begin({
 *         validateView: () => (this.slot ? undefined : { msg: 'Choose a time' }),
 *         counted: { step: 3, option: 'time slot' },
 *       });
 *     }
 *
 * A step that misses what an earlier one asks sends the shopper there with `goTo(..., { isCorrection: true })`. The shopper
 * leaves a step forwards only when all is right there.
 */
@Injectable()
export class CheckoutSteps {
  private readonly address = inject(Address);
  private readonly design = inject(MDesign);
  private readonly destroyRef = inject(DestroyRef);
  private readonly globals = inject(UIRouterGlobals);
  private readonly go = moving();
  private readonly state = inject(StateService);
  private readonly terms = inject(ShippingTermsPopup);
  private readonly user = inject(User);

  /** The one on the screen; none until it has begun. */
  step?: CheckoutStep;
  /** Where it stands among the others; -1 before the first. */
  position = -1;
  /** The step is being checked: it stays on the screen until that is known. */
  isPending = false;
  /** The order is being placed: the shopper stays where they are. */
  isPlacing = false;
  /** The move that comes next has been checked. */
  private hasPassed = false;

  constructor() {
    const transitions = inject(TransitionService);
    const checked = transitions.onStart({}, transition => this.check(transition));
    this.destroyRef.onDestroy(() => checked());
  }

  /** Who buys on credit pays after the order, and isn't asked how. */
  get isPaymentLast(): boolean {
    return this.user.isCreditCustomer;
  }

  /** The steps through which the shopper is led. */
  get asked(): string[] {
    const { MAP, PAYMENT } = STEPS;
    return Object.values(STEPS).filter(name => name !== MAP && !(name === PAYMENT && this.isPaymentLast));
  }

  /** The order is placed from this step. */
  get isLast(): boolean {
    return this.globals.current.name === STEPS.SUMMARY;
  }

  /** A step has come on the screen. */
  begin(step: CheckoutStep): void {
    const nextView = () => this.goTo(this.asked.find(name => checkoutViewIndex(name) > this.position)!);
    const previousView = () => this.goTo(this.asked.findLast(name => checkoutViewIndex(name) < this.position)!);
    // The frame around it may be half drawn.
    queueMicrotask(() => (this.step = { nextView, previousView, ...step }));
    if (this.globals.current.name !== STEPS.MAP) void this.terms.showWithRedirect('app.cart');
  }

  /** "Back" doesn't lead to a step that is left by a correction, nor to one after that which shows. */
  async goTo(name: string, { isCorrection = false } = {}): Promise<void> {
    // It begins while the move that leads to the wrong step is ending.
    if (isCorrection) await quietly(this.globals.transition?.promise);
    const isReturn = checkoutViewIndex(name) < this.position;
    await this.go(name, { isCorrection: isCorrection || this.globals.current.name === PROCESS, isReturn });
  }

  private check(transition: Transition): false | void {
    const [from, to] = [transition.from().name ?? '', transition.to().name ?? ''];
    if (transition.dynamic() || !from.startsWith(PROCESS) || !to.startsWith(PROCESS)) return undefined;
    if (this.isPending || this.isPlacing) return false;
    const isBackward = checkoutViewIndex(from) > checkoutViewIndex(to);
    const isFree = isBackward || this.hasPassed || to === STEPS.MAP;
    this.hasPassed = false;
    const refusal = isFree ? undefined : this.step?.validateView?.();
    if (!refusal) return undefined;
    if (refusal instanceof Promise) void this.moveAfter(refusal, transition);
    else void tellProblem(this.design, refusal);
    return false;
  }

  /** Makes the move again once the step has turned out to be right. */
  private async moveAfter(answer: Promise<ValidationResult | undefined | void>, transition: Transition): Promise<void> {
    this.isPending = true;
    // "Back" may lead to a later step. Repeated as a step on, it would lead there again and again.
    const location = this.address.isStepBack(transition) ? 'replace' : true;
    const refusal = await answer.catch((reason: ValidationResult | undefined) => {
      if (reason instanceof Error) console.error(reason);
      return reason;
    });
    // The router makes no move twice at once.
    await quietly(transition.promise);
    // Nor any under a message, which it would close unread.
    await this.design.allClosed();
    this.isPending = false;
    if (this.destroyRef.destroyed || this.globals.current !== transition.from()) return;
    if (refusal) return tellProblem(this.design, refusal);
    this.hasPassed = true;
    await quietly(this.state.go(transition.to(), transition.params(), { location }));
    this.hasPassed = false;
  }
}

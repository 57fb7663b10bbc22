import { DestroyRef, Injectable, inject } from '@angular/core';
import { StateService, Transition, TransitionService, UIRouterGlobals } from '@uirouter/angular';
import { User } from '../../account/user';
import { ShippingTermsPopup } from '../../cart/shipping-terms-popup/shipping-terms-popup';
import { MDesign } from '../../frame/dialogs/m-design';
import { quietly } from '../../frame/quietly';
import { Address } from '../../frame/routing/address';
import { createNavigator } from '../../frame/routing/giving-way';
import { PROCESS, STEPS, checkoutViewIndex } from '../step-order';
import { alertOrFocusProblem } from '../tell-problem';
import type { CheckoutStep, ValidationResult } from '../types';

/** Marks a transition for which the current step has been checked already. */
const CHECKED = { isChecked: true };

/**
 * Moves the shopper through the steps of the checkout. When a step opens, it registers what the checkout's buttons do,
 * and how analytics counts the step (`counted`):
 *
 *     private readonly steps = inject(CheckoutSteps);
 *
 *     ngOnInit(): void {
 *       this.steps.registerStepAndShowTerms({
 *         validateView: () => (this.slot ? undefined : { msg: 'Choose a time' }),
 *         counted: { step: 3, option: 'time slot' },
 *       });
 *     }
 *
 * A step that needs data from an earlier one sends the shopper back with `goTo(..., { isCorrection: true })`. The
 * shopper can only continue to a later step if `validateView` finds no problem.
 */
@Injectable()
export class CheckoutSteps {
  private readonly address = inject(Address);
  private readonly design = inject(MDesign);
  private readonly destroyRef = inject(DestroyRef);
  private readonly globals = inject(UIRouterGlobals);
  private readonly go = createNavigator();
  private readonly state = inject(StateService);
  private readonly terms = inject(ShippingTermsPopup);
  private readonly user = inject(User);

  /** The step on the screen. Undefined until the step has called `registerStepAndShowTerms`. */
  step?: CheckoutStep;
  /** The index of the current step. -1 if no step is open yet. */
  position = -1;
  /** Whether the current step is being checked. No other step can open meanwhile. */
  isPending = false;
  /** Whether the order is being placed. No other step can open meanwhile. */
  isPlacing = false;

  constructor() {
    const transitions = inject(TransitionService);
    const checked = transitions.onStart({}, transition => this.checkTransition(transition));
    this.destroyRef.onDestroy(() => checked());
  }

  /** Whether the shopper buys on credit. They pay after the order, so there is no payment step. */
  get isPaymentLast(): boolean {
    return this.user.isCreditCustomer;
  }

  /** The steps that the shopper has to complete, in their order. The map isn't one of them. */
  get requiredSteps(): string[] {
    const { MAP, PAYMENT } = STEPS;
    return Object.values(STEPS).filter(name => name !== MAP && !(name === PAYMENT && this.isPaymentLast));
  }

  /** Whether the current step is the last one, where the main button places the order. */
  get isLast(): boolean {
    return this.globals.current.name === STEPS.SUMMARY;
  }

  /**
   * Registers a step that has just opened. Also asks the shopper to accept the shipping terms, if the retailer wants
   * that.
   */
  registerStepAndShowTerms(step: CheckoutStep): void {
    const nextView = () => this.goTo(this.requiredSteps.find(name => checkoutViewIndex(name) > this.position)!);
    const previousView = () => this.goTo(this.requiredSteps.findLast(name => checkoutViewIndex(name) < this.position)!);
    // The buttons in the frame around the step depend on this value. Angular may be rendering them right now, so set it
    // a moment later.
    queueMicrotask(() => (this.step = { nextView, previousView, ...step }));
    if (this.globals.current.name !== STEPS.MAP) void this.terms.showWithRedirect('app.cart');
  }

  /**
   * Opens a step. If it comes before the current one, or with `isCorrection`, "back" won't return to the current step.
   */
  async goTo(name: string, { isCorrection = false } = {}): Promise<void> {
    // With `isCorrection`, the caller is a step that has just been created, but can't be shown, for example because an
    // earlier step has to be completed first. The router may still be opening it, so wait until that has ended.
    if (isCorrection) await quietly(this.globals.transition?.promise);
    const isReturn = checkoutViewIndex(name) < this.position;
    await this.go(name, { isCorrection: isCorrection || this.globals.current.name === PROCESS, isReturn });
  }

  private checkTransition(transition: Transition): false | void {
    const [from, to] = [transition.from().name ?? '', transition.to().name ?? ''];
    if (transition.dynamic() || !from.startsWith(PROCESS) || !to.startsWith(PROCESS)) return undefined;
    if (this.isPending || this.isPlacing) return false;
    const isBackward = checkoutViewIndex(from) > checkoutViewIndex(to);
    const isFree = isBackward || transition.options().custom === CHECKED || to === STEPS.MAP;
    const refusal = isFree ? undefined : this.step?.validateView?.();
    if (!refusal) return undefined;
    if (refusal instanceof Promise) void this.retryAfterCheck(refusal, transition);
    else void alertOrFocusProblem(this.design, refusal);
    return false;
  }

  /**
   * Waits for the check of the current step. If it finds no problem, repeats the transition that `checkTransition` has
   * stopped.
   */
  private async retryAfterCheck(
    answer: Promise<ValidationResult | undefined | void>,
    transition: Transition,
  ): Promise<void> {
    this.isPending = true;
    // The browser's "back" may lead to a later step, if the shopper was there before. That step then has to replace the
    // current history entry. If it got a new entry, "back" would lead from there to this step, and from here to the
    // later one again, forever.
    const location = this.address.isStepBack(transition) ? 'replace' : true;
    const refusal = await answer.catch((reason: ValidationResult | undefined) => {
      if (reason instanceof Error) console.error(reason);
      return reason;
    });
    // Wait until the stopped transition has ended, because the router ignores a second one to the same step until then.
    await quietly(transition.promise);
    // Wait until the shopper has read and closed any open dialog. Otherwise, the transition would fail, and might close
    // the dialog.
    await this.design.waitUntilNoneBlocks();
    this.isPending = false;
    if (this.destroyRef.destroyed || this.globals.current !== transition.from()) return;
    if (refusal) return alertOrFocusProblem(this.design, refusal);
    await quietly(this.state.go(transition.to(), transition.params(), { location, custom: CHECKED }));
  }
}

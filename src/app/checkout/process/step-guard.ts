import { DestroyRef, inject } from '@angular/core';
import { StateRegistry, StateService, Transition, TransitionService, UIRouterGlobals } from '@uirouter/angular';
import { MDesign } from '../../frame/dialogs/m-design';
import { PROCESS, STEPS, indexOf } from '../step-order';
import { tellProblem } from '../tell-problem';
import type { ValidationResult } from '../types';
import type { CheckoutProcessCtrl } from './process';

/** Lets the shopper leave a step forwards only when all is right there. */
export class StepGuard {
  private readonly design = inject(MDesign);
  private readonly globals = inject(UIRouterGlobals);
  private readonly state = inject(StateService);
  private readonly states = inject(StateRegistry);
  /** The step is being checked: it stays on the screen until that is known. */
  isPending = false;
  /** The move that comes next has been checked. */
  private hasPassed = false;
  private isGone = false;

  constructor(private readonly wizard: CheckoutProcessCtrl) {
    const off = inject(TransitionService).onStart({}, transition => this.check(transition));
    inject(DestroyRef).onDestroy(() => {
      this.isGone = true;
      off();
    });
  }

  private check(transition: Transition): false | void {
    const [from, to] = [transition.from().name ?? '', transition.to().name ?? ''];
    if (transition.dynamic() || !from.startsWith(PROCESS) || !to.startsWith(PROCESS)) return undefined;
    if (this.isPending || this.wizard.checkoutInProgress) return false;
    const isBackward = indexOf(this.states, from)! > indexOf(this.states, to)!;
    const isFree = isBackward || this.hasPassed || to === STEPS.MAP;
    this.hasPassed = false;
    const refusal = isFree ? undefined : this.wizard.step.validateView?.();
    if (!refusal) {
      this.wizard.isPrevViewAnimation = isBackward;
      return undefined;
    }
    if (refusal instanceof Promise) void this.wait(refusal, transition);
    else void tellProblem(this.design, refusal);
    return false;
  }

  /** Makes the move again once the step has turned out to be right. */
  private async wait(answer: Promise<ValidationResult | undefined | void>, transition: Transition): Promise<void> {
    this.isPending = true;
    const refusal = await answer.catch((reason: ValidationResult | undefined) => {
      if (reason instanceof Error) console.error(reason);
      return reason;
    });
    // The router makes no move twice at once.
    await transition.promise.catch(() => undefined);
    // Nor any under a message, which it would close unread.
    await this.design.allClosed();
    this.isPending = false;
    if (this.isGone || this.globals.current !== transition.from()) return;
    if (refusal) return tellProblem(this.design, refusal);
    this.hasPassed = true;
    await this.state.go(transition.to(), transition.params()).catch(() => undefined);
    this.hasPassed = false;
  }
}

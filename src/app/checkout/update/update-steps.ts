import { DestroyRef, Injectable, inject } from '@angular/core';
import { Transition, TransitionService } from '@uirouter/angular';
import { Session } from '../../account/session';
import { Events } from '../../frame/events';
import { Move, createNavigator } from '../../frame/routing/giving-way';
import { OrderEdit } from '../../orders/edit/order-edit';
import { UpdateDraft } from './update-draft';

/** What the buttons do while a step is visible. A button without a function is hidden. */
export interface UpdateStep {
  /** The name of the step. When the step opens, it gets the focus, so that screen readers read this name. */
  name?: 'Payment' | 'Summary';
  back?: () => unknown;
  forward?: () => unknown;
  /** The text of the button that calls `forward`, if it isn't "Next". */
  button?: string;
  /** Returns the amount left to pay, which is shown beside the main button. */
  due?: () => number;
  /** Whether the step is shown without the usual heading and its "Exit" button, because it has a heading of its own. */
  isAlone?: boolean;
}

type StepName = 'payment' | 'summary' | 'finish' | 'ebt-payment' | 'ebt-summary';

/** Leads through the steps in which the update of a placed order is paid. */
@Injectable()
export class UpdateSteps {
  private readonly destroyRef = inject(DestroyRef);
  private readonly draft = inject(UpdateDraft);
  private readonly edit = inject(OrderEdit);
  private readonly go = createNavigator();
  private readonly session = inject(Session);

  /** The visible step. */
  step: UpdateStep = {};
  /** Whether the update is being paid or sent. The shopper can't leave the step meanwhile. */
  isSending = false;
  /** Whether the shopper is leaving these steps, which may have to wait until a dialog is closed. */
  private isLeaving = false;

  constructor() {
    // While the update is being paid or sent, only the confirmation of an order may open.
    const isOutcome = (t: Transition) => t.dynamic() || t.to().name!.endsWith('finish');
    const guarded = inject(TransitionService).onStart({}, t => (this.isSending && !isOutcome(t) ? false : undefined));
    this.destroyRef.onDestroy(() => guarded());
    // Each response with the cart tells whether another device has ended the edit.
    const leaveIfEditEnded = () => void (this.isSending || !this.draft.order || this.checkOrderOrLeave());
    inject(Events).on('cart.update.complete', leaveIfEditEnded, this.destroyRef);
  }

  /** Called by a step when it opens, and again when its buttons change. */
  setStep(step: UpdateStep): void {
    // The frame around the step depends on this value. Angular may be rendering it right now, so set the value a moment
    // later.
    queueMicrotask(() => (this.step = step));
  }

  goTo(step: StepName, move?: Move): Promise<void> {
    return this.go(`${this.draft.updateType.stateBase}.${step}`, move);
  }

  /** Leaves the steps. Opens the cart or, if the store has changed the order, the home screen. */
  readonly leave = async (move?: Move): Promise<void> => {
    this.isLeaving = true;
    await this.go(this.draft.updateType.exitState, move);
    this.isLeaving = false;
  };

  private readonly goBack = () => this.leave({ isReturn: true });

  /**
   * The function that returns to the cart, for the buttons "Back" and "Exit". Undefined if the shopper pays for changes
   * that the store has made: they have come from a page outside the app, so there is no screen to return to.
   */
  get exit(): (() => unknown) | undefined {
    return this.draft.isEdit ? this.goBack : undefined;
  }

  /**
   * Returns whether the shopper is still in these steps and the order can be updated. If it can't, leaves the steps,
   * for example because another device has ended the edit.
   */
  checkOrderOrLeave(): boolean {
    if (this.isLeaving || this.destroyRef.destroyed) return false;
    const { order, isEdit } = this.draft;
    // The shopper may have logged out in another tab.
    if (order && (!isEdit || (this.edit.isEditing(order) && this.session.getUserLoginData()))) return true;
    void this.leave({ isCorrection: true });
    return false;
  }
}

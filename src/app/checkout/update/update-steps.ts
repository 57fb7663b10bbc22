import { DestroyRef, Injectable, inject } from '@angular/core';
import { Transition, TransitionService } from '@uirouter/angular';
import { Session } from '../../account/session';
import { Events } from '../../frame/events';
import { Move, moving } from '../../frame/routing/giving-way';
import { OrderEdit } from '../../orders/edit/order-edit';
import { UpdateDraft } from './update-draft';

/** What the buttons do while a step is on the screen; one without anything to do is hidden. */
export interface UpdateStep {
  /** With a name, the keyboard begins there. */
  name?: 'Payment' | 'Summary';
  back?: () => unknown;
  forward?: () => unknown;
  /** What the button that leads on says, if not the usual. */
  button?: string;
  /** What is left to pay, which stands beside that button. */
  due?: () => number;
  /** Nothing but the step is shown, which has its own way out. */
  isAlone?: boolean;
}

type StepName = 'payment' | 'summary' | 'finish' | 'ebt-payment' | 'ebt-summary';

/** Leads through the steps in which the change of a placed order is paid. */
@Injectable()
export class UpdateSteps {
  private readonly destroyRef = inject(DestroyRef);
  private readonly draft = inject(UpdateDraft);
  private readonly edit = inject(OrderEdit);
  private readonly go = moving();
  private readonly session = inject(Session);

  /** The one on the screen. */
  step: UpdateStep = {};
  /** The change is being paid, or sent: the shopper stays where they are. */
  isSending = false;
  /** The app may have something to ask before the shopper gets out. */
  private isLeaving = false;

  constructor() {
    // What became of the order before shows all the same.
    const isOutcome = (t: Transition) => t.dynamic() || t.to().name!.endsWith('finish');
    const guarded = inject(TransitionService).onStart({}, t => (this.isSending && !isOutcome(t) ? false : undefined));
    this.destroyRef.onDestroy(() => guarded());
    // The cart says first that another device has ended the edit.
    const follow = () => void (this.isSending || !this.draft.order || this.checkOrder());
    inject(Events).on('cart.update.complete', follow, this.destroyRef);
  }

  /** A step has come on the screen, or knows by now what leads on. */
  begin(step: UpdateStep): void {
    // The frame around it may be half drawn.
    queueMicrotask(() => (this.step = step));
  }

  goTo(step: StepName, move?: Move): Promise<void> {
    return this.go(`${this.draft.updateType.stateBase}.${step}`, move);
  }

  /** To where the shopper came from. */
  readonly leave = async (move?: Move): Promise<void> => {
    this.isLeaving = true;
    await this.go(this.draft.updateType.exitState, move);
    this.isLeaving = false;
  };

  private readonly goBack = () => this.leave({ isReturn: true });

  /** The same for a button; who has approved what the store changed came from outside the app, and has none. */
  get exit(): (() => unknown) | undefined {
    return this.draft.isEdit ? this.goBack : undefined;
  }

  /**
   * The shopper is still here, and the order can still be updated; leaves when it was updated, let go or given up
   * elsewhere.
   */
  checkOrder(): boolean {
    if (this.isLeaving || this.destroyRef.destroyed) return false;
    const { order, isEdit } = this.draft;
    // The shopper may have logged out in another tab.
    if (order && (!isEdit || (this.edit.holds(order) && this.session.getUserLoginData()))) return true;
    void this.leave({ isCorrection: true });
    return false;
  }
}

import {
  ChangeDetectorRef,
  Component,
  DestroyRef,
  ElementRef,
  effect,
  inject,
  input,
  linkedSignal,
  viewChild,
} from '@angular/core';
import { stopSecondTap } from '../../frame/dialogs/second-tap';
import { Events } from '../../frame/events';
import { FILTERS } from '../../frame/filters/filters';
import { QvIcon } from '../../frame/icons/icon';
import { Root } from '../../frame/root';
import { IconButton } from '../../frame/widgets/icon-button';

/**
 * Stands around steps that end in an order, or in the change of one: a heading, the ways back and out, and the button that
 * leads on. One without anything to do isn't there.
 *
 *     <step-frame heading="Update order" button="Next" [back]="back" [forward]="forward">
 *       <ol steps>…</ol>       below the heading
 *       <p beside>…</p>        with the button, where the window has room for two columns
 *       <ui-view />            the step
 *     </step-frame>
 */
@Component({
  selector: 'step-frame',
  imports: [FILTERS, IconButton, QvIcon],
  templateUrl: './step-frame.html',
  styleUrl: './step-frame.scss',
})
export class StepFrame {
  /** None over a map, which has only a way back. */
  readonly heading = input<string>();
  /** The name of the step. The keyboard begins there, and a screen reader says so. */
  readonly step = input<string>();
  readonly back = input<() => unknown>();
  readonly exit = input<() => unknown>();
  /** It takes one press at a time, and shows that it works until the answer settles. */
  readonly forward = input<() => unknown>();
  /** What the button that leads on says. */
  readonly button = input.required<string>();
  /** The id of the step's form, whose last field leads on by Enter. */
  readonly form = input<string>();
  /** What is to be paid. */
  readonly total = input<number>();
  /** It is about to change: what it was before isn't shown. */
  readonly isTotalPending = input(false);
  readonly totalText = input('Total');
  /** What a screen reader says, each time that it has changed. */
  protected readonly settledTotal = linkedSignal<number | undefined, number | undefined>({
    source: this.total,
    computation: (total, before) => (this.isTotalPending() ? before?.value : total),
  });
  readonly isDisabled = input(false);
  /** Something else is to end before the shopper can go on. */
  readonly isBusy = input(false);
  isWorking = false;
  private readonly content = viewChild.required<ElementRef<HTMLElement>>('content');
  private readonly onward = viewChild<ElementRef<HTMLElement>>('onward');

  constructor() {
    effect(() => {
      if (!this.step()) return;
      // The button that leads on stands where it stood, and leads further now.
      stopSecondTap();
      // The name has yet to be written to the element.
      setTimeout(() => this.content().nativeElement.focus({ preventScroll: true }));
    });
  }

  /** From a field without a form whose key says "go", as from the last one of a form. */
  protected leadOn(field: EventTarget | null): void {
    if (field instanceof HTMLInputElement && field.enterKeyHint === 'go' && !field.form) {
      this.onward()?.nativeElement.click();
    }
  }

  protected async press(): Promise<void> {
    if (this.isWorking || this.isBusy()) return;
    this.isWorking = true;
    try {
      await this.forward()?.();
    } finally {
      this.isWorking = false;
    }
  }
}

/**
 * For the screen that has such a frame: the frame's buttons stand in the place of the shop's, and what was ordered there
 * stays to be seen until the shopper is thanked, though the cart is the next one's by then.
 */
export function replaceBars(hasBack: () => boolean): void {
  const [root, destroyRef, view] = [inject(Root), inject(DestroyRef), inject(ChangeDetectorRef)];
  // The shop's may have been drawn just before.
  queueMicrotask(() => Object.assign(root, { footer: false, hasOwnBack: hasBack }));
  const hold = (told: Promise<void>) => {
    const release = () => view.reattach();
    view.detach();
    told.then(release, release);
  };
  inject(Events).on('order.telling', hold, destroyRef);
  destroyRef.onDestroy(() => {
    root.footer = true;
    root.hasOwnBack = undefined;
  });
}

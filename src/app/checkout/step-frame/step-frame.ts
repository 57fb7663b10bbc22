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
import { ignoreQuickTaps } from '../../frame/dialogs/second-tap';
import { Events } from '../../frame/events';
import { FILTERS } from '../../frame/filters/filters';
import { QvIcon } from '../../frame/icons/icon';
import { Root } from '../../frame/root';
import { IconButton } from '../../frame/widgets/icon-button';

/**
 * The frame around the steps for placing or changing an order. It has a heading, the buttons "Back" and "Exit", and the
 * main button, which leads to the next step. Buttons without a function aren't shown.
 *
 *     <step-frame heading="Update order" button="Next" [back]="back" [forward]="forward">
 *       <ol steps>…</ol>       below the heading
 *       <p beside>…</p>        in the footer, before the main button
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
  /** The text above the step. Without it, for example while a map is open, the frame has no "Exit" button. */
  readonly heading = input<string>();
  /** The name of the step. When it changes, the step gets the focus, so that screen readers read the name. */
  readonly step = input<string>();
  readonly back = input<() => unknown>();
  readonly exit = input<() => unknown>();
  /** Called by the main button, which then looks busy and ignores taps until the returned promise settles. */
  readonly forward = input<() => unknown>();
  /** The text of the main button. */
  readonly button = input.required<string>();
  /** The id of the step's form. Enter in one of its fields clicks the main button. */
  readonly form = input<string>();
  /** The amount to pay. */
  readonly total = input<number>();
  /** Whether the total is about to change. Until then, a placeholder covers the old one. */
  readonly isTotalPending = input(false);
  readonly totalText = input('Total');
  /** The total for screen readers, which read every change. It skips values that are about to change. */
  protected readonly settledTotal = linkedSignal<number | undefined, number | undefined>({
    source: this.total,
    computation: (total, before) => (this.isTotalPending() ? before?.value : total),
  });
  readonly isDisabled = input(false);
  /** Whether the shopper can't continue yet, because something else has to finish first. */
  readonly isBusy = input(false);
  isWorking = false;
  private readonly content = viewChild.required<ElementRef<HTMLElement>>('content');
  private readonly onward = viewChild<ElementRef<HTMLElement>>('onward');

  constructor() {
    effect(() => {
      if (!this.step()) return;
      // The main button is still at the same place, but now belongs to the new step. Ignore the second of two quick
      // taps.
      ignoreQuickTaps();
      // Screen readers read the name of the step when the step gets the focus. Angular has yet to write the new name
      // into the page, so set the focus a moment later.
      setTimeout(() => this.content().nativeElement.focus({ preventScroll: true }));
    });
  }

  /**
   * Clicks the main button when the shopper presses Enter in a field outside a form. Only for fields that label this
   * key "go" on a phone's keyboard.
   */
  protected clickOnGoKey(field: EventTarget | null): void {
    if (field instanceof HTMLInputElement && field.enterKeyHint === 'go' && !field.form) {
      this.onward()?.nativeElement.click();
    }
  }

  protected async goForward(): Promise<void> {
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
 * Hides the shop's bottom bar while the calling screen is open, and the header's "Back" button while `hasBack` returns
 * true, because `step-frame` has its own buttons. Also stops updating the screen while the confirmation of an order
 * opens, so that it doesn't show the next cart.
 */
export function setUpStepFrame(hasBack: () => boolean): void {
  const [root, destroyRef, view] = [inject(Root), inject(DestroyRef), inject(ChangeDetectorRef)];
  // The shop's bottom bar and header depend on these values. Angular may have just rendered them, so set the values a
  // moment later.
  queueMicrotask(() => Object.assign(root, { footer: false, hasOwnBack: hasBack }));
  const freezeUntil = (told: Promise<void>) => {
    const release = () => view.reattach();
    view.detach();
    told.then(release, release);
  };
  inject(Events).on('order.telling', freezeUntil, destroyRef);
  destroyRef.onDestroy(() => {
    root.footer = true;
    root.hasOwnBack = undefined;
  });
}

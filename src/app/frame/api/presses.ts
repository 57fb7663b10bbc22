import { Injectable, NgZone, inject } from '@angular/core';

/** A tap on a button, a link or a label. */
export interface Press {
  readonly element: Element;
}

/**
 * For so many milliseconds after a tap, all requests that begin count as caused by the tap. When such a request ends,
 * this time begins again, if the page's loading indicator was shown for the request.
 */
const MOMENT = 50;

/**
 * Distinguishes requests that a tap has caused from those that the app sends by itself. While the page's loading
 * indicator is shown because of a tap, the tapped element and the page's body have the class `awaited`.
 */
@Injectable({ providedIn: 'root' })
export class Presses {
  /** The tap that has caused the requests that begin now, if any. */
  current: Press | null = null;
  private readonly zone = inject(NgZone);
  private readonly counts = new WeakMap<Element, number>();
  private latest: Press | null = null;
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    const noteTap = ({ target }: Event) => {
      const element = (target as Element).closest('a, button, label, [role=button]');
      if (element) this.attributeRequestsTo((this.latest = { element }));
    };
    this.zone.runOutsideAngular(() => document.addEventListener('click', noteTap, { capture: true }));
  }

  /**
   * Sets `current` for a moment, so that requests that begin now count as caused by this tap. Does nothing if there has
   * been a newer tap, or if another screen has opened.
   */
  attributeRequestsTo(press: Press): void {
    if (press !== this.latest) return;
    clearTimeout(this.timer);
    this.current = press;
    this.timer = this.zone.runOutsideAngular(() => setTimeout(() => (this.current = null), MOMENT));
  }

  /**
   * Call this when another screen has opened. The new screen shows by itself what it is loading, so the tap no longer
   * counts as the cause of requests.
   */
  forgetTap(): void {
    this.latest = this.current = null;
  }

  /** Marks the tapped element as waiting, until the returned function is called. */
  markAwaited(press: Press | null): () => void {
    if (!press) return () => undefined;
    this.changeAwaitedCount(press, 1);
    return () => {
      this.changeAwaitedCount(press, -1);
      this.attributeRequestsTo(press);
    };
  }

  private changeAwaitedCount({ element }: Press, delta: number): void {
    for (const each of [element, document.body]) {
      const count = (this.counts.get(each) ?? 0) + delta;
      this.counts.set(each, count);
      each.classList.toggle('awaited', !!count);
    }
  }
}

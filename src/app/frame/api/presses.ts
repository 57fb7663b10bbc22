import { Injectable, NgZone, inject } from '@angular/core';

/** Something that the shopper pressed. */
export interface Press {
  readonly element: Element;
}

/** Milliseconds within which what follows from a press, or from an answer to it, begins. */
const MOMENT = 50;

/**
 * Tells what a press waits for from what loads by itself: it begins with the press, or with an answer that came for it. As
 * long as there is any, what was pressed looks so, and the page's body has the class `awaited`, too.
 */
@Injectable({ providedIn: 'root' })
export class Presses {
  /** What begins now is for it. */
  current: Press | null = null;
  private readonly zone = inject(NgZone);
  private readonly counts = new WeakMap<Element, number>();
  private latest: Press | null = null;
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    const press = ({ target }: Event) => {
      const element = (target as Element).closest('a, button, label, [role=button]');
      if (element) this.follow((this.latest = { element }));
    };
    this.zone.runOutsideAngular(() => document.addEventListener('click', press, { capture: true }));
  }

  /** What begins next is for that press, unless there was another since. */
  follow(press: Press): void {
    if (press !== this.latest) return;
    clearTimeout(this.timer);
    this.current = press;
    this.timer = this.zone.runOutsideAngular(() => setTimeout(() => (this.current = null), MOMENT));
  }

  /** The press has led to a screen, which says itself what it waits for. */
  end(): void {
    this.latest = this.current = null;
  }

  /** The press waits for something until the answered function is called. */
  wait(press: Press | null): () => void {
    if (!press) return () => undefined;
    this.count(press, 1);
    return () => {
      this.count(press, -1);
      this.follow(press);
    };
  }

  private count({ element }: Press, delta: number): void {
    for (const each of [element, document.body]) {
      const count = (this.counts.get(each) ?? 0) + delta;
      this.counts.set(each, count);
      each.classList.toggle('awaited', !!count);
    }
  }
}

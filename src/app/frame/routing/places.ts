import { DestroyRef, Injectable, NgZone, inject } from '@angular/core';
import { Transition, TransitionService } from '@uirouter/angular';
import { Address } from './address';

interface Place {
  top: number;
  kept?: unknown;
}

/** A screen may still be filling up when the shopper comes back to it. */
const FILLS_UP_MS = 3000;

/** Screens begin at their top, and "back" leads to where the shopper was. */
@Injectable({ providedIn: 'root' })
export class Places {
  private readonly address = inject(Address);
  private readonly zone = inject(NgZone);
  /** By position in the history. */
  private readonly places = new Map<number, Place>();
  private current?: Place;
  private keeper?: () => unknown;

  constructor() {
    const transitions = inject(TransitionService);
    transitions.onStart({}, transition => this.leave(transition));
    transitions.onSuccess({}, transition => {
      if (!transition.dynamic()) this.scroll(this.current?.top ?? 0);
    });
  }

  /** What the screen kept when the shopper left it, for one to which they came back. */
  get kept(): unknown {
    return this.current?.kept;
  }

  /** Keeps what `get` answers when the shopper leaves the screen. */
  keep(get: () => unknown, until: DestroyRef): void {
    this.keeper = get;
    until.onDestroy(() => this.keeper === get && (this.keeper = undefined));
  }

  private leave(transition: Transition): void {
    if (transition.dynamic()) return;
    const { settledPosition, entry } = this.address;
    this.places.set(settledPosition, { top: main()?.scrollTop ?? 0, kept: this.keeper?.() });
    const isByHistory = transition.originalTransition().options().source === 'url';
    this.current = isByHistory && entry.position !== settledPosition ? this.places.get(entry.position) : undefined;
  }

  private scroll(top: number): void {
    const element = main();
    if (!element) return;
    const end = performance.now() + FILLS_UP_MS;
    element.scrollTop = 0;
    let reached = 0;
    const step = () => {
      // The shopper scrolled, or has moved on.
      if (Math.abs(element.scrollTop - reached) > 1) return;
      element.scrollTop = top;
      reached = element.scrollTop;
      if (reached < top - 1 && performance.now() < end) requestAnimationFrame(step);
    };
    if (top) this.zone.runOutsideAngular(() => requestAnimationFrame(step));
  }
}

const main = () => document.getElementById('main');

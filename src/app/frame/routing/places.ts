import { DestroyRef, Injectable, NgZone, inject } from '@angular/core';
import { Transition, TransitionService } from '@uirouter/angular';
import { stopSecondTap } from '../dialogs/second-tap';
import { Events } from '../events';
import { tryParseJson } from '../json';
import { inTab } from '../kept';
import { scrollBack } from '../scroll-back';
import { Address } from './address';
import { withoutSecrets } from './without-secrets';

interface Place {
  top: number;
  kept?: Map<unknown, unknown>;
}

/** Of the tab: where the page was when it was last seen. */
const LAST_KEY = 'lastPlace';
/** So many steps away, a screen gets its list anew. */
const KEPT_WITHIN = 10;
/** By then a screen has put the focus where it wants it. */
const SETTLED_MS = 500;

/** Screens begin at their top, for the keyboard too, and "back" leads to where the shopper was. */
@Injectable({ providedIn: 'root' })
export class Places {
  private readonly address = inject(Address);
  private readonly zone = inject(NgZone);
  /** By position in the history. */
  private readonly places = new Map<number, Place>();
  private current?: Place;
  private timer?: ReturnType<typeof setTimeout>;
  private readonly keepers = new Map<unknown, () => unknown>();
  /** The address of the screen that shows. */
  private href?: string;

  constructor() {
    const transitions = inject(TransitionService);
    document.addEventListener('visibilitychange', () => {
      const last = { href: this.href, top: main()?.scrollTop };
      if (document.hidden) inTab.setItem(LAST_KEY, JSON.stringify(last));
    });
    transitions.onStart({}, transition => this.leave(transition));
    inject(Events).on('session.forgotten', () => this.forget());
    // Before the new screen is made: to scroll afterwards would lay it out once more, and undo where it puts itself.
    transitions.onSuccess({}, transition => this.arrive(transition), { priority: 10 });
  }

  /** What the screen kept under this key when the shopper left it, for one to which they came back. */
  kept(key: unknown): unknown {
    return this.current?.kept?.get(key);
  }

  /** Keeps what `get` answers when the shopper leaves the screen. */
  keep(key: unknown, get: () => unknown, until: DestroyRef): void {
    this.keepers.set(key, get);
    until.onDestroy(() => this.keepers.get(key) === get && this.keepers.delete(key));
  }

  /** "Back" leads the next shopper to a screen, but not to what it listed for the last one. */
  private forget(): void {
    this.keepers.clear();
    for (const place of this.places.values()) place.kept = undefined;
  }

  private leave(transition: Transition): void {
    if (transition.dynamic() || !transition.from().name) return;
    const { settledPosition, entry } = this.address;
    const kept = new Map([...this.keepers].map(([key, get]) => [key, get()]));
    this.places.set(settledPosition, { top: main()?.scrollTop ?? 0, kept });
    for (const [position, place] of this.places) {
      if (Math.abs(position - entry.position) > KEPT_WITHIN) place.kept = undefined;
    }
    const isByHistory = transition.originalTransition().options().source === 'url';
    this.current = isByHistory && entry.position !== settledPosition ? this.places.get(entry.position) : undefined;
  }

  private arrive(transition: Transition): void {
    this.href = withoutSecrets(location.href);
    if (!transition.from().name) return this.comeBack();
    if (transition.dynamic()) return;
    // The second of two quick taps isn't meant for a screen that has only just come.
    stopSecondTap();
    this.scroll(this.current?.top ?? 0);
    // The checkout's steps take the focus themselves.
    const takesFocus = transition.to().name!.includes('app.cart.checkout.process');
    const settle = () => {
      nameMain();
      if (!takesFocus) focusMain();
    };
    clearTimeout(this.timer);
    this.timer = this.zone.runOutsideAngular(() => setTimeout(settle, SETTLED_MS));
  }

  /** The shopper has loaded the page anew, or a phone has that it had done away with. */
  private comeBack(): void {
    const [start] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
    const { href, top } = tryParseJson<{ href?: string; top?: number }>(inTab.getItem(LAST_KEY), {});
    if (start?.type === 'navigate' || !top || href !== this.href) return;
    // The home screen may be there before the page around it is drawn.
    const scroll = () => void (main() ? this.scroll(top) : requestAnimationFrame(scroll));
    this.zone.runOutsideAngular(scroll);
  }

  private scroll(top: number): void {
    const element = main();
    if (!element) return;
    element.scrollTop = 0;
    if (top) this.zone.runOutsideAngular(() => scrollBack(element, top));
  }
}

const main = () => document.getElementById('main');

/** A screen reader says where it is now. */
function nameMain(): void {
  const element = main();
  if (element) element.ariaLabel = document.title;
}

/** Unless the screen, a dialog or a field that is being filled in has it. */
function focusMain(): void {
  if (document.activeElement?.closest('#main, dialog, [role$=dialog], input, textarea, select')) return;
  main()?.focus({ preventScroll: true });
}

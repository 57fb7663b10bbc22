import { DestroyRef, Injectable, NgZone, inject } from '@angular/core';
import { Transition, TransitionService } from '@uirouter/angular';
import { ignoreQuickTaps } from '../dialogs/second-tap';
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

/** Storage key of the URL and the scroll position that the page had when its tab was last hidden. */
const LAST_KEY = 'lastPlace';
/** A screen's kept data are dropped when the shopper is more than this many history entries away. */
const KEPT_WITHIN = 10;
/**
 * A new screen has this much time to set the focus itself. If it hasn't done so by then, the main element gets the
 * focus.
 */
const SETTLED_MS = 500;

/**
 * Scrolls a new screen to its top, and moves the focus there. After "back" or "forward", restores the screen's scroll
 * position and the data that it has kept.
 */
@Injectable({ providedIn: 'root' })
export class Places {
  private readonly address = inject(Address);
  private readonly zone = inject(NgZone);
  /** The scroll positions and the kept data of the screens that the shopper has left, by position in the history. */
  private readonly places = new Map<number, Place>();
  private current?: Place;
  private timer?: ReturnType<typeof setTimeout>;
  private readonly keepers = new Map<unknown, () => unknown>();
  /** URL of the visible screen, without secrets. */
  private href?: string;

  constructor() {
    const transitions = inject(TransitionService);
    document.addEventListener('visibilitychange', () => {
      const last = { href: this.href, top: main()?.scrollTop };
      if (document.hidden) inTab.setItem(LAST_KEY, JSON.stringify(last));
    });
    transitions.onStart({}, transition => this.rememberAndFindPlace(transition));
    inject(Events).on('session.forgotten', () => this.dropKeptData());
    // This runs before the new screen is created. Scrolling afterwards would cost a second layout, and would override a
    // screen that scrolls itself.
    transitions.onSuccess({}, transition => this.scrollAndFocus(transition), { priority: 10 });
  }

  /**
   * Returns what the screen kept under this key when the shopper left it. Undefined unless the shopper has returned to
   * the screen with "back" or "forward".
   */
  getKept(key: unknown): unknown {
    return this.current?.kept?.get(key);
  }

  /**
   * Calls `get` when the shopper leaves the screen, and keeps the result for `getKept`. A new `get` for the same key
   * replaces the previous one.
   */
  keepOnLeave(key: unknown, get: () => unknown, until: DestroyRef): void {
    this.keepers.set(key, get);
    until.onDestroy(() => this.keepers.get(key) === get && this.keepers.delete(key));
  }

  /** Drops all kept data, so that "back" doesn't show the next shopper what the last one saw. */
  private dropKeptData(): void {
    this.keepers.clear();
    for (const place of this.places.values()) place.kept = undefined;
  }

  private rememberAndFindPlace(transition: Transition): void {
    if (transition.dynamic() || !transition.from().name) return;
    const { visiblePosition, entry } = this.address;
    const kept = new Map([...this.keepers].map(([key, get]) => [key, get()]));
    this.places.set(visiblePosition, { top: main()?.scrollTop ?? 0, kept });
    for (const [position, place] of this.places) {
      if (Math.abs(position - entry.position) > KEPT_WITHIN) place.kept = undefined;
    }
    const isByHistory = transition.originalTransition().options().source === 'url';
    this.current = isByHistory && entry.position !== visiblePosition ? this.places.get(entry.position) : undefined;
  }

  private scrollAndFocus(transition: Transition): void {
    this.href = withoutSecrets(location.href);
    if (!transition.from().name) return this.restoreAfterReload();
    if (transition.dynamic()) return this.focusMainIfLost();
    // Ignores the second of two quick taps, because it isn't meant for the new screen.
    ignoreQuickTaps();
    this.scroll(this.current?.top ?? 0);
    // The checkout's steps set the focus themselves.
    const takesFocus = transition.to().name!.includes('app.cart.checkout.process');
    const labelAndFocusMain = () => {
      labelMain();
      if (!takesFocus) focusMain();
    };
    clearTimeout(this.timer);
    this.timer = this.zone.runOutsideAngular(() => setTimeout(labelAndFocusMain, SETTLED_MS));
  }

  /** Focuses the main element if the focused element disappears, for example because "back" closes a part of a screen. */
  private focusMainIfLost(): void {
    const isLost = () => document.activeElement === document.body;
    if (isLost()) return;
    this.zone.runOutsideAngular(() => setTimeout(() => isLost() && focusMain(), SETTLED_MS));
  }

  /** Restores the scroll position after a reload. A phone also reloads a page that it has removed from memory. */
  private restoreAfterReload(): void {
    const [start] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
    const { href, top } = tryParseJson<{ href?: string; top?: number }>(inTab.getItem(LAST_KEY), {});
    if (start?.type === 'navigate' || !top || href !== this.href) return;
    // The first screen may have opened before `#main` exists.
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

/** Labels the main element with the page's title, so that a screen reader says where the shopper is. */
function labelMain(): void {
  const element = main();
  if (element) element.ariaLabel = document.title;
}

/** Focuses the main element, unless the focus is already inside it, in a dialog or in a field. */
function focusMain(): void {
  if (document.activeElement?.closest('#main, dialog, [role$=dialog], input, textarea, select')) return;
  main()?.focus({ preventScroll: true });
}

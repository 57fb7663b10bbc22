import { Location } from '@angular/common';
import { EnvironmentInjector, Injectable, NgZone, createComponent, inject } from '@angular/core';
import { pathOf } from '../config/start-address';
import { Loader } from './loader';
import { Press, Presses } from './presses';
import type { ApiOptions } from './types';

/**
 * Shows loading indicators: that of the page, or any other element. Counts the requests in progress for each element
 * and screen. When the last request of a screen ends, hides the element, even if a request of another screen still
 * needs it.
 */
@Injectable({ providedIn: 'root' })
export class Loading {
  /** Delays in milliseconds before an element is shown or hidden. */
  showLoadingAfter = 0;
  hideLoadingAfter = 0;
  private readonly injector = inject(EnvironmentInjector);
  private readonly location = inject(Location);
  private readonly presses = inject(Presses);
  private readonly zone = inject(NgZone);
  private readonly counts = new WeakMap<Element, Record<string, number>>();
  private loader?: HTMLElement;

  /**
   * Call this with 1 when a request or other work begins, and with -1 when it ends. The element is shown in between, or
   * the page's loading indicator if there is no element.
   *
   * The work is counted for the screen on which it began. So the first call returns the path of the current screen, and
   * the second call needs this path.
   */
  counter(
    element: HTMLElement | null | undefined,
    delta: number,
    { activeClass, path = this.path() }: { activeClass?: string; path?: string } = {},
  ): string {
    const shown = element ?? this.global();
    const counts = this.counts.get(shown) ?? {};
    this.counts.set(shown, counts);
    const loading = !!(counts[path] = (counts[path] ?? 0) + delta);
    this.zone.runOutsideAngular(() =>
      setTimeout(
        () => {
          if (!!counts[path] === loading) this.show(shown, loading, activeClass);
        },
        loading ? this.showLoadingAfter : this.hideLoadingAfter,
      ),
    );
    return path;
  }

  /** Returns how many requests are counted for an element, or for the page's loading indicator. Only tests use this. */
  getCount(element: HTMLElement | null = null, path = this.path()): number {
    return this.counts.get(element ?? this.global())?.[path] ?? 0;
  }

  /**
   * Shows an element until the returned function is called, or longer if other requests need the element, too. Without
   * an element, shows the page's loading indicator, and marks the button whose tap has caused the request.
   */
  showLoading(target: ApiOptions['loadingElement'], press: Press | null = this.presses.current): () => void {
    const { element, activeClass } =
      target && 'element' in target ? target : { element: target, activeClass: undefined };
    const path = this.counter(element, 1, { activeClass });
    const end = element ? undefined : this.presses.markAwaited(press);
    return () => {
      this.counter(element, -1, { activeClass, path });
      end?.();
    };
  }

  private path(): string {
    return pathOf(this.location.path());
  }

  private global(): HTMLElement {
    if (!this.loader) {
      this.loader = createComponent(Loader, { environmentInjector: this.injector }).location
        .nativeElement as HTMLElement;
      document.body.append(this.loader);
    }
    return this.loader;
  }

  private show(element: HTMLElement, loading: boolean, activeClass?: string): void {
    const isGlobal = element === this.loader;
    if (isGlobal) document.body.classList.toggle('has-loading', loading);
    const name = isGlobal ? 'shown' : activeClass;
    if (name) element.classList.toggle(name, loading);
    else element.style.display = loading ? 'block' : 'none';
  }
}

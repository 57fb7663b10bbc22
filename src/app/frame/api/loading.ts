import { Location } from '@angular/common';
import { EnvironmentInjector, Injectable, NgZone, createComponent, inject } from '@angular/core';
import { pathOf } from '../config/start-address';
import { Loader } from './loader';
import { Press, Presses } from './presses';
import type { ApiOptions } from './types';

/** Counts what is loading, by element and by screen, and shows the elements while they do. */
@Injectable({ providedIn: 'root' })
export class Loading {
  /** Milliseconds. */
  showLoadingAfter = 0;
  hideLoadingAfter = 0;
  private readonly injector = inject(EnvironmentInjector);
  private readonly location = inject(Location);
  private readonly presses = inject(Presses);
  private readonly zone = inject(NgZone);
  private readonly counts = new WeakMap<Element, Record<string, number>>();
  private loader?: HTMLElement;

  /**
   * Adds to the count of an element, of the page's own indicator when there is none, and shows or hides it.
   * Answers the path that the count stands under.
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

  /** What an element waits for; no screen uses it so far. */
  getCount(element: HTMLElement | null = null, path = this.path()): number {
    return this.counts.get(element ?? this.global())?.[path] ?? 0;
  }

  /** Raises a count by one; the answered function takes it back. What shows nowhere else shows where it was pressed. */
  raise(target: ApiOptions['loadingElement'], press: Press | null = this.presses.current): () => void {
    const { element, activeClass } =
      target && 'element' in target ? target : { element: target, activeClass: undefined };
    const path = this.counter(element, 1, { activeClass });
    const end = element ? undefined : this.presses.wait(press);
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

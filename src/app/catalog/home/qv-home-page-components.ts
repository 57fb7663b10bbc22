import { Injectable, inject } from '@angular/core';
import { Api } from '../../frame/api/api';
import { quietly } from '../../frame/quietly';
import { ComponentProducts } from './component-products';
import { COMPONENTS, HomePageComponent, componentsRequest } from './home-component';

/** Reads the components of the home screen page by page. */
export interface HomeComponentsCursor {
  /** Returns the next page, or an empty array after the last one. If the request fails, the next call repeats it. */
  next(): Promise<HomePageComponent[]>;
  /** Like `next`, but without waiting. Returns undefined if the next page isn't cached, or if there is none. */
  take(): HomePageComponent[] | undefined;
  readonly ended: boolean;
}

/** Loads the components that the retailer has put on the home screen, and caches them until the page reloads. */
@Injectable({ providedIn: 'root' })
export class QvHomePageComponents {
  private readonly api = inject(Api);
  /** The loaded components, by their index at the back end. */
  private readonly fetched: (HomePageComponent | undefined)[] = [];
  private total?: number;
  /** The requests in progress, by the index of the first component that they ask for. */
  private readonly running = new Map<number, Promise<void>>();

  /** Returns up to four components, beginning at index `from`. Leaves out those that are on an earlier page. */
  async getHomePageComponents(from = 0): Promise<HomePageComponent[]> {
    if (!this.isPageCached(from)) {
      if (!this.running.has(from)) {
        this.running.set(
          from,
          this.fetchPage(from).finally(() => this.running.delete(from)),
        );
      }
      await this.running.get(from);
    }
    return this.cachedPage(from);
  }

  scroll(): HomeComponentsCursor {
    const isPastEnd = (from: number) => from >= (this.total ?? Infinity);
    let offset = 0;
    let last: Promise<unknown> = Promise.resolve();
    const next = async () => {
      if (isPastEnd(offset)) return [];
      const page = await this.getHomePageComponents(offset);
      offset += COMPONENTS;
      return page;
    };
    let waiting = 0;
    return {
      next: () => {
        waiting++;
        const page = last.then(next).finally(() => waiting--);
        last = quietly(page);
        return page;
      },
      take: () => {
        if (waiting || isPastEnd(offset) || !this.isPageCached(offset)) return undefined;
        const page = this.cachedPage(offset);
        offset += COMPONENTS;
        return page;
      },
      get ended() {
        return isPastEnd(offset);
      },
    };
  }

  componentProductsGetter(component: HomePageComponent): ComponentProducts {
    return new ComponentProducts(this.api, component);
  }

  private isPageCached(from: number): boolean {
    const end = Math.min(from + COMPONENTS, this.total ?? Infinity);
    for (let at = from; at < end; at++) if (!this.fetched[at]) return false;
    return true;
  }

  private cachedPage(from: number): HomePageComponent[] {
    const isFirstOccurrence = (component: HomePageComponent | undefined, at: number): component is HomePageComponent =>
      !!component && this.fetched.findIndex(each => each?.id === component.id) === from + at;
    return this.fetched.slice(from, from + COMPONENTS).filter(isFirstOccurrence);
  }

  private async fetchPage(from: number): Promise<void> {
    const { total, components } = await this.api.request<{ total: number; components: HomePageComponent[] }>(
      componentsRequest(from),
      // No alert: the screen shows a "Retry" button instead.
      { fireAndForgot: true },
    );
    // An empty page is the end, even if the response has a greater total, or none.
    this.total = components.length ? total : from;
    components.forEach((component, at) => (this.fetched[from + at] = component));
  }
}

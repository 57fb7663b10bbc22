import { Injectable, inject } from '@angular/core';
import { Api } from '../../frame/api/api';
import { quietly } from '../../frame/quietly';
import { ComponentProducts } from './component-products';
import { COMPONENTS, HomePageComponent, componentsRequest } from './home-component';

/** Goes through the home components page by page. */
export interface HomeComponentsCursor {
  /** Empty once there are no more. A page that fails is the next one again. */
  next(): Promise<HomePageComponent[]>;
  /** The same at once, if they have been fetched before. */
  take(): HomePageComponent[] | undefined;
  readonly ended: boolean;
}

/** What the retailer has put on the home screen. What was fetched stays for good. */
@Injectable({ providedIn: 'root' })
export class QvHomePageComponents {
  private readonly api = inject(Api);
  /** By their place on the back end, so that a page that failed leaves a gap. */
  private readonly fetched: (HomePageComponent | undefined)[] = [];
  private total?: number;
  /** By the place from which they are on their way. */
  private readonly running = new Map<number, Promise<void>>();

  /** Up to four, from that place on. One that the back end sends twice counts only where it came first. */
  async getHomePageComponents(from = 0): Promise<HomePageComponent[]> {
    if (!this.isFetched(from)) {
      if (!this.running.has(from)) {
        this.running.set(
          from,
          this.fetch(from).finally(() => this.running.delete(from)),
        );
      }
      await this.running.get(from);
    }
    return this.fetchedFrom(from);
  }

  scroll(): HomeComponentsCursor {
    const isEnd = (from: number) => from >= (this.total ?? Infinity);
    let offset = 0;
    let last: Promise<unknown> = Promise.resolve();
    const next = async () => {
      if (isEnd(offset)) return [];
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
        if (waiting || isEnd(offset) || !this.isFetched(offset)) return undefined;
        const page = this.fetchedFrom(offset);
        offset += COMPONENTS;
        return page;
      },
      get ended() {
        return isEnd(offset);
      },
    };
  }

  componentProductsGetter(component: HomePageComponent): ComponentProducts {
    return new ComponentProducts(this.api, component);
  }

  private isFetched(from: number): boolean {
    const end = Math.min(from + COMPONENTS, this.total ?? Infinity);
    for (let at = from; at < end; at++) if (!this.fetched[at]) return false;
    return true;
  }

  private fetchedFrom(from: number): HomePageComponent[] {
    const isFirst = (component: HomePageComponent | undefined, at: number): component is HomePageComponent =>
      !!component && this.fetched.findIndex(each => each?.id === component.id) === from + at;
    return this.fetched.slice(from, from + COMPONENTS).filter(isFirst);
  }

  private async fetch(from: number): Promise<void> {
    const { total, components } = await this.api.request<{ total: number; components: HomePageComponent[] }>(
      componentsRequest(from),
      // The screen itself offers to try again.
      { fireAndForgot: true },
    );
    // Whatever the total says, or if it is left out: nothing more is coming.
    this.total = components.length ? total : from;
    components.forEach((component, at) => (this.fetched[from + at] = component));
  }
}

import { Injectable, inject } from '@angular/core';
import { DataLayer } from '../../analytics/data-layer';
import { EVENTS } from '../../analytics/enums';
import type { Product } from '../../product/product';
import { Config } from '../../frame/config/config';
import { Bumper, ListEntry, isBumper } from '../../product/bumper';

const KINDS = [
  { key: 'recipe', flag: 'isRecipe', list: 'recipes' },
  { key: 'video', flag: 'isVideo', list: 'videos' },
  { key: 'banner', flag: 'isBanner', list: 'promotionBanners' },
] as const;
type Kind = (typeof KINDS)[number];

/** At least this many products lie between two recipes, videos or banners. */
const APART = 5;

const randomEntry = <T>(entries: readonly T[]): T => entries[Math.floor(Math.random() * entries.length)];

/** Inserts recipes, videos and banners ("bumpers") into lists of products. */
@Injectable({ providedIn: 'root' })
export class Bumpers {
  private readonly config = inject(Config);
  private readonly dataLayer = inject(DataLayer);

  /**
   * Inserts recipes, videos and banners into the next page of a list, each right after the product that it belongs to.
   * `shown` contains the pages before it.
   */
  handleProductsBumpers(shown: readonly ListEntry[], page: ListEntry[]): void {
    const candidates = page.flatMap(product => {
      const choices = isBumper(product) ? [] : KINDS.flatMap(kind => this.availableBumpers(product, kind));
      // If a product has entries of several kinds, for example a recipe and a video, chooses one kind at random.
      const kind = choices.reduce((chosen, { kind }) => (Math.random() < 0.5 ? chosen : kind), choices[0]?.kind);
      const items = choices.filter(each => each.kind === kind).map(({ item }) => item);
      return kind ? { product, kind, items } : [];
    });
    for (let left = candidates.length; left; left--) {
      const { product, kind, items } = randomEntry(candidates);
      const drawn = randomEntry(items);
      const isUnused = ({ id }: Bumper) =>
        ![...shown, ...page].some(each => isBumper(each) && each[kind.flag] && each.id === id);
      const bumper = isUnused(drawn) ? drawn : items.findLast(isUnused);
      if (bumper) this.insertIfApart(bumper, kind, page.indexOf(product) + 1, shown, page);
    }
  }

  /** Returns the list without the recipes, videos and banners that are in another language than the current one. */
  withoutOtherLanguages(list: ListEntry[]): ListEntry[] {
    const { id } = this.config.language;
    return list.filter(entry => !isBumper(entry) || !entry.languageId || entry.languageId === id);
  }

  /**
   * Returns the product's recipes, videos or banners, whichever `kind` says. Leaves out those that are meant for other
   * retailers, or aren't in the current language. Only banners may have no language.
   */
  private availableBumpers(product: Product, kind: Kind): { kind: Kind; item: Bumper }[] {
    const { hubRetailer, language, retailerId: own } = this.config;
    return (product[kind.list] ?? [])
      .filter(({ languageId }) => languageId === language.id || (!languageId && kind.key === 'banner'))
      .filter(({ retailerId }) => !retailerId || retailerId === own || retailerId === hubRetailer?.id)
      .map(item => ({ kind, item }));
  }

  private insertIfApart(
    bumper: Bumper,
    kind: Kind,
    index: number,
    shown: readonly ListEntry[],
    page: ListEntry[],
  ): void {
    const at = index + shown.length;
    const near = [...shown, ...page].slice(Math.max(at - APART, 0), at + APART);
    if (near.some(isBumper)) return;
    page.splice(index, 0, Object.assign(bumper, { [kind.flag]: true, isBumper: true }));
    this.dataLayer.push(EVENTS.VIEW_PROMOTION, { promotion: bumper, data: { type: kind.key } });
  }
}

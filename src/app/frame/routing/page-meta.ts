import { Injectable, Injector, inject, runInInjectionContext } from '@angular/core';
import { Meta } from '@angular/platform-browser';
import { Transition, UIRouter } from '@uirouter/angular';
import { languages } from '../../translations/languages';
import { Config } from '../config/config';
import type { RetailerSettings } from '../config/types';
import { Events } from '../events';
import { Names, name } from '../filters/name';
import { translate } from '../filters/translate';
import { Root } from '../root';
import { hasLanguagePaths, languageOf } from './language-path';
import { StateData } from './screen';

declare module '../events' {
  interface AppEvents {
    'metaTags.currentTitle.change': { value: string; oldValue: string };
  }
}

/** The data of a product that are needed for the page's title, and for analytics. */
interface NamedProduct {
  productId?: number | null;
  names?: Names;
  family?: { names?: Names; categoriesPaths?: { names?: Names }[][] } | null;
}

interface Shown {
  title: string;
  canonical: string;
}

/**
 * Sets the page's title and its tags for search engines. While a product's dialog is open, the title and the canonical
 * URL are those of the product.
 */
@Injectable({ providedIn: 'root' })
export class PageMeta {
  private readonly config = inject(Config);
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);
  private readonly meta = inject(Meta);
  private readonly root = inject(Root);
  private readonly router = inject(UIRouter);
  private shown: Shown = { title: document.title, canonical: '' };
  /** The screen's own title and canonical URL, while those of a product replace them. */
  private saved?: Shown;
  /** The transition for which the title was last set. After a change of the language, the title is set again for it. */
  private latest?: Transition;

  /** Name of the family of the product that was last opened, for analytics. */
  familyName: string | null = null;
  /** The names of that product's categories. Nothing reads them so far. */
  categoryNames: (string | null)[] = [];

  constructor() {
    const { transitionService } = this.router;
    // Clears the heading in the header. This runs before the new screen is created, because that screen may set its own
    // heading.
    transitionService.onSuccess({}, t => void (t.dynamic() || (this.root.title = '')), { priority: 10 });
    transitionService.onSuccess({}, transition => {
      if (!transition.dynamic() || 'lang' in transition.paramsChanged()) void this.updateMeta(transition);
    });
    this.events.on('config.language.set', () => this.latest && void this.updateMeta(this.latest));
  }

  /**
   * Sets the page's title and canonical URL for a product whose dialog opens. Without a product, restores those of the
   * screen.
   */
  updateMetaByProduct(product?: NamedProduct): void {
    const { retailer } = this.config;
    if (!retailer) return;
    if (product?.productId) {
      this.saved ??= this.shown;
      this.setTitleAndCanonical({
        title: joinTitle(name(product.names, 'short'), retailer),
        canonical: retailer.domain ? `https://${retailer.domain}?catalogProduct=${product.productId}` : '',
      });
      const { family } = product;
      this.familyName = (family && name(family.names)) || null;
      this.categoryNames = (family?.categoriesPaths?.[0] ?? []).map(category => name(category.names) || null);
    } else if (this.saved) {
      this.setTitleAndCanonical(this.saved);
      this.saved = undefined;
    }
  }

  private async updateMeta(transition: Transition): Promise<void> {
    this.latest = transition;
    const { bodyClass, metaTags = {} } = (transition.to().data ?? {}) as StateData;
    this.root.bodyClass.currentPage = bodyClass;
    await this.config.waitForInit();
    const text = async (tag: 'title' | 'description' | 'keywords') => {
      const value = metaTags[tag];
      const answer =
        typeof value === 'function' ? runInInjectionContext(this.injector, () => value(transition.params())) : value;
      return translate((await answer) ?? '');
    };
    const [title, description, keywords] = await Promise.all([text('title'), text('description'), text('keywords')]);
    const { retailer } = this.config;
    if (!retailer || this.latest !== transition) return;
    const own = { title: joinTitle(title, retailer), canonical: this.canonicalUrl(retailer) };
    if (this.saved) this.saved = own;
    else this.setTitleAndCanonical(own);
    this.meta.updateTag({ name: 'description', content: description || this.config.retailer?.metaDescription || '' });
    this.meta.updateTag({ name: 'keywords', content: keywords || this.config.retailer?.keywords || '' });
    this.addLanguageLinks(retailer);
  }

  private setTitleAndCanonical({ title, canonical }: Shown): void {
    const oldValue = this.shown.title;
    this.shown = { title, canonical };
    document.title = title;
    setLinks('canonical', canonical ? [{ href: canonical }] : []);
    this.events.emit('metaTags.currentTitle.change', { value: title, oldValue });
  }

  private canonicalUrl({ domain, culture }: RetailerSettings): string {
    if (!domain) return '';
    const { pathname } = location;
    return `https://${domain}${hasLanguagePaths && !languageOf(pathname) ? `/${culture}` : ''}${pathname}`;
  }

  /** Adds links to the same page in the other languages, for search engines. */
  private addLanguageLinks({ domain }: RetailerSettings): void {
    const current = languageOf(location.pathname);
    const others = current && domain ? languages.filter(({ culture }) => culture !== current) : [];
    setLinks(
      'alternate',
      others.map(({ culture }) => ({
        hreflang: culture,
        href: `https://${domain}/${culture}${location.pathname.slice(current!.length + 1)}`,
      })),
    );
  }
}

/** Adds the name of the site to the title of a page. */
const joinTitle = (title: string, { metaTitle, title: shop, settings, name }: RetailerSettings): string =>
  [title, metaTitle || shop || settings.appName || name].filter(Boolean).join(' | ');

function setLinks(rel: string, links: { href: string; hreflang?: string }[]): void {
  document.head.querySelectorAll(`link[rel=${rel}]`).forEach(link => link.remove());
  document.head.append(...links.map(link => Object.assign(document.createElement('link'), { rel }, link)));
}

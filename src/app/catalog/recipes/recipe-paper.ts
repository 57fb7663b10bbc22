import { ApplicationRef, EnvironmentInjector, Injectable, createComponent, inject } from '@angular/core';
import { PrintRecipe, STYLE } from './print-recipe/print-recipe';
import type { Recipe } from './recipe';
import { loadWithRetries } from '../../frame/later';
import { quietly } from '../../frame/quietly';
import { openEmptyWindow } from '../../frame/widgets/empty-window';

/**
 * Prints recipes, and saves them as pictures. A recipe may come from another site, so its texts must never be used as
 * HTML.
 */
@Injectable({ providedIn: 'root' })
export class RecipePaper {
  private readonly app = inject(ApplicationRef);
  private readonly environmentInjector = inject(EnvironmentInjector);

  /**
   * Prints the recipe from a small window. Call this directly when the shopper taps, or the browser blocks the window.
   */
  async print(recipe: Recipe): Promise<void> {
    const paper = openEmptyWindow('width=300,height=300');
    if (!paper) return;
    const { head, body } = paper.document;
    const style = paper.document.createElement('style');
    style.textContent = `body { margin: 0 } ${STYLE}`;
    head.append(style);
    paper.document.title = recipe.name ?? '';
    await this.withDrawnRecipe(recipe, async page => void body.append(paper.document.importNode(page, true)));
    await Promise.all([...paper.document.images].map(image => quietly(image.decode())));
    paper.print();
  }

  async downloadAsPicture(recipe: Recipe): Promise<void> {
    const { toPng } = await loadWithRetries(() => import('html-to-image'));
    const href = await this.withDrawnRecipe(recipe, async page => {
      await Promise.all([...page.querySelectorAll('img')].map(embedImageData));
      // Safari hasn't decoded the pictures when it first draws them, and leaves them out. The second drawing is
      // complete.
      await toPng(page, { skipFonts: true });
      return toPng(page, { skipFonts: true });
    });
    const link = Object.assign(document.createElement('a'), { href, download: 'recipe-download.png' });
    link.click();
  }

  /** Draws the recipe outside the visible page, passes its element to `use`, and then removes it. */
  private async withDrawnRecipe<T>(recipe: Recipe, use: (page: HTMLElement) => Promise<T>): Promise<T> {
    const place = Object.assign(document.createElement('div'), { ariaHidden: 'true' });
    place.style.cssText = 'position: fixed; inset-block-start: 0; left: -100cm; width: 21cm';
    document.body.append(place);
    const page = createComponent(PrintRecipe, { environmentInjector: this.environmentInjector });
    page.setInput('recipe', recipe);
    this.app.attachView(page.hostView);
    place.append(page.location.nativeElement);
    page.changeDetectorRef.detectChanges();
    try {
      return await use(page.location.nativeElement);
    } finally {
      page.destroy();
      place.remove();
    }
  }
}

/**
 * Replaces the picture's URL by the picture's data. Removes the picture if the app can't read its data, for example
 * because the picture's site doesn't allow that.
 */
async function embedImageData(image: HTMLImageElement): Promise<void> {
  const copy = Object.assign(new Image(), { crossOrigin: 'anonymous', src: image.src });
  try {
    await copy.decode();
    const { naturalWidth: width, naturalHeight: height } = copy;
    const canvas = Object.assign(document.createElement('canvas'), { width, height });
    canvas.getContext('2d')!.drawImage(copy, 0, 0);
    image.src = canvas.toDataURL();
    await image.decode();
  } catch {
    image.remove();
  }
}

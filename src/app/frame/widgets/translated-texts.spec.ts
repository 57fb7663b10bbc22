import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { wait } from '../wait';
import { updateTranslatedTexts } from './translated-texts';

@Component({ template: '<b>Total {{ total }}</b>@for (name of names; track name) {, {{ name }}}' })
class Cart {
  total = 5;
  names = ['rice', 'milk'];
}

// Only once, because all tests share the document and Angular's renderers.
beforeAll(() => TestBed.runInInjectionContext(updateTranslatedTexts));

/** Replaces all texts below an element, as the translation of a browser does. */
function replaceTexts(parent: Element, replace: (text: Text) => void): void {
  for (const element of [parent, parent.querySelector('b')!])
    for (const text of [...element.childNodes].filter(node => node instanceof Text)) replace(text);
}

it.each([
  [
    '<font> elements',
    (text: Text) => {
      const translation = document.createElement('font');
      translation.textContent = text.data.toUpperCase();
      text.before(translation);
      text.remove();
    },
  ],
  ['other texts', (text: Text) => text.replaceWith(text.data.toUpperCase())],
  [
    'other texts, which it adds later',
    (text: Text) => {
      const [parent, next] = [text.parentNode!, text.nextSibling];
      text.remove();
      parent.insertBefore(document.createTextNode(text.data.toUpperCase()), next);
    },
  ],
])(
  'texts that the browser has replaced by %s still change, disappear, and get new ones before them',
  async (_, replace) => {
    const fixture = TestBed.createComponent(Cart);
    const element = document.body.appendChild(fixture.nativeElement as HTMLElement);
    const update = (total: number, names: string[]) => {
      Object.assign(fixture.componentInstance, { total, names });
      fixture.changeDetectorRef.markForCheck();
      fixture.detectChanges();
    };
    fixture.detectChanges();
    await wait(0);
    replaceTexts(element, replace);
    await wait(0);
    expect(element.textContent).toBe('TOTAL 5, RICE, MILK');
    update(7, ['oil', 'milk']);
    expect(element.textContent).toMatch(/^Total 7, oil, milk$/i);

    // The browser translates the new texts, and then the whole page into another language.
    await wait(0);
    replaceTexts(element, replace);
    await wait(0);
    replaceTexts(element, text => text.replaceWith(text.data.toLowerCase()));
    await wait(0);
    update(8, ['bread', 'milk']);
    expect(element.textContent).toMatch(/^Total 8, bread, milk$/i);
  },
);

it('texts still disappear alone if the browser has shown the original page and translated it again', async () => {
  const fixture = TestBed.createComponent(Cart);
  const element = document.body.appendChild(fixture.nativeElement as HTMLElement);
  fixture.detectChanges();
  await wait(0);
  const texts = [...element.childNodes].filter(node => node instanceof Text);
  const fonts = texts.map(() => document.createElement('font'));
  const replace = (before: ChildNode[], after: ChildNode[]) => {
    before.forEach((node, index) => {
      node.before(after[index]);
      node.remove();
    });
    return wait(0);
  };
  texts.forEach(({ data }, index) => (fonts[index].textContent = data.toUpperCase()));
  await replace(texts, fonts);
  await replace(fonts, texts);
  await replace(texts, fonts);
  fixture.componentInstance.names = ['milk'];
  fixture.changeDetectorRef.markForCheck();
  fixture.detectChanges();
  expect(element.textContent).toBe('Total 5, MILK');
});

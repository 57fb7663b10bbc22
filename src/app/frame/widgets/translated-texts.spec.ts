import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { wait } from '../wait';
import { updateTranslatedTexts } from './translated-texts';

@Component({ template: '<b>Total {{ total }}</b>@for (name of names; track name) {, {{ name }}}' })
class Cart {
  total = 5;
  names = ['rice', 'milk'];
}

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
    TestBed.runInInjectionContext(updateTranslatedTexts);
    const fixture = TestBed.createComponent(Cart);
    const element = document.body.appendChild(fixture.nativeElement as HTMLElement);
    const update = (total: number, names: string[]) => {
      Object.assign(fixture.componentInstance, { total, names });
      fixture.changeDetectorRef.markForCheck();
      fixture.detectChanges();
    };
    fixture.detectChanges();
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
    update(8, ['milk']);
    expect(element.textContent).toMatch(/^Total 8, milk$/i);
  },
);

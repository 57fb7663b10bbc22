import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { wait } from '../wait';
import { updateTranslatedTexts } from './translated-texts';

@Component({ template: '<b>Total {{ total }}</b>@for (name of names; track name) {, {{ name }}}' })
class Cart {
  total = 5;
  names = ['rice', 'milk'];
}

it('texts that the browser has translated still change, disappear, and get new ones before them', async () => {
  TestBed.runInInjectionContext(updateTranslatedTexts);
  const fixture = TestBed.createComponent(Cart);
  const element = document.body.appendChild(fixture.nativeElement as HTMLElement);
  fixture.detectChanges();
  for (const parent of [element, element.querySelector('b')!]) {
    const texts = [...parent.childNodes].filter(node => node instanceof Text);
    for (const text of texts) {
      const translation = document.createElement('font');
      translation.textContent = text.data.toUpperCase();
      text.before(translation);
    }
    for (const text of texts) text.remove();
  }
  await wait(0);
  expect(element.textContent).toBe('TOTAL 5, RICE, MILK');

  Object.assign(fixture.componentInstance, { total: 7, names: ['oil', 'milk'] });
  fixture.changeDetectorRef.markForCheck();
  fixture.detectChanges();
  expect(element.textContent).toMatch(/^Total 7, oil, milk$/i);
});

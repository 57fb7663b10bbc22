import { Directionality } from '@angular/cdk/bidi';
import { Injector, inject } from '@angular/core';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { Language } from './languages';

/** Gives the page and its dialogs the shopper's language and direction, now and at every change. */
export function followLanguage(): void {
  const injector = inject(Injector);
  showLanguage(inject(Config).language, injector);
  inject(Events).on('config.language.set', language => showLanguage(language, injector));
}

export function showLanguage({ culture, direction }: Language, injector: Injector): void {
  const { documentElement: page, body } = document;
  page.lang = culture;
  page.dir = direction;
  body.classList.remove('rtl', 'ltr');
  body.classList.add(direction);
  const directionality = injector.get(Directionality);
  directionality.valueSignal.set(direction);
  directionality.change.emit(direction);
}

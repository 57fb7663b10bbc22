import { Directionality } from '@angular/cdk/bidi';
import { inject } from '@angular/core';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { Language } from './languages';

/** Gives the page and the kit's controls the shopper's language and direction, now and at every change. */
export function followLanguage(): void {
  const directionality = inject(Directionality);
  const show = ({ culture, direction }: Language) => {
    const { documentElement: page, body } = document;
    page.lang = culture;
    page.dir = direction;
    body.classList.remove('rtl', 'ltr');
    body.classList.add(direction);
    directionality.valueSignal.set(direction);
    directionality.change.emit(direction);
  };
  show(inject(Config).language);
  inject(Events).on('config.language.set', show);
}

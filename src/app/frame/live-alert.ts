import { translate } from './filters/translate';

/** Tells a screen reader a text, with `value`, if there is one, in the place of its "X". */
export function setLiveAlert(text: string, value?: string | number, immediately = false): void {
  const alert = document.createElement('div');
  alert.className = 'accessibility-alert unseen';
  alert.setAttribute('role', 'alert');
  const translated = translate(text, typeof value === 'number' ? value : undefined);
  alert.textContent = value === undefined ? translated : translated.replace('X', () => String(value));
  const say = () => {
    document.querySelector('.accessibility-alert')?.remove();
    document.body.append(alert);
  };
  if (immediately) say();
  else setTimeout(say);
}

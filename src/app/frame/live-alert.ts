import { translate } from './filters/translate';

/**
 * Lets a screen reader say a text, which is translated first. If there is a `value`, it replaces the "X" in the text.
 */
export function setLiveAlert(text: string, value?: string | number, immediately = false): void {
  const alert = document.createElement('div');
  alert.className = 'accessibility-alert unseen';
  alert.setAttribute('role', 'alert');
  const translated = translate(text, typeof value === 'number' ? value : undefined);
  alert.textContent = value === undefined ? translated : translated.replace('X', () => String(value));
  const say = () => {
    document.querySelector('.accessibility-alert')?.remove();
    document.body.append(alert);
    // A screen reader that reads the page to its end would find an old text there.
    setTimeout(() => alert.remove(), 10_000);
  };
  if (immediately) say();
  else setTimeout(say);
}

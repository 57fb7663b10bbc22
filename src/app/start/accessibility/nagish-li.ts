import { Injectable, inject } from '@angular/core';
import { Config } from '../../frame/config/config';
import { CONTENT_HOST } from '../../frame/content-host';
import { Events } from '../../frame/events';
import { translate } from '../../frame/filters/translate';
import { loadScript } from '../../frame/load-script';
import { wait } from '../../frame/wait';

declare global {
  /** Read by the accessibility bar's script. */
  var nl_lang: string;
  var nl_pos: string;
  var nl_dir: string;
  /** Set by the accessibility bar's script. */
  var $NagishLi: unknown;
  var moveNagishLi: ((position: string) => void) | undefined;
}

const AGAIN_AFTER = 500;
const MOST_TRIES = 6;

const element = (id: string) => document.getElementById(id);
const waitToRetry = () => wait(AGAIN_AFTER);

/**
 * Loads the accessibility bar, an external script that offers larger text, more contrast and the like, if the retailer
 * has enabled it.
 */
@Injectable({ providedIn: 'root' })
export class NagishLi {
  private readonly config = inject(Config);
  private readonly events = inject(Events);

  async init(): Promise<void> {
    await this.config.waitForInit();
    if (!this.config.retailer?.isAccessibilityOn) return;
    globalThis.nl_lang = this.config.language.culture === 'he' ? 'he' : 'en';
    globalThis.nl_pos = this.position;
    globalThis.nl_dir = `${CONTENT_HOST}/nagishli/nl-files/`;
    if (!globalThis.$NagishLi) await loadScript(`${CONTENT_HOST}/nagishli/nagishli.js?v=2`);
    this.events.on('config.language.set', () => this.moveToCorner());
    void this.moveToCorner();
    for (let tries = 1; tries < MOST_TRIES && !element('NagishLiMenus'); tries++) await waitToRetry();
    const menu = element('NagishLiMenus');
    if (menu) this.makeAccessible(menu);
  }

  /** The bottom corner on the side where lines of text begin. */
  private get position(): string {
    return `b${this.config.language.direction[0]}`;
  }

  private async moveToCorner(): Promise<void> {
    while (!globalThis.moveNagishLi) await waitToRetry();
    globalThis.nl_pos = this.position;
    globalThis.moveNagishLi(this.position.toUpperCase());
  }

  /** Adds the ARIA attributes that the script leaves out, and a menu entry that closes the bar. */
  private makeAccessible(menu: HTMLElement): void {
    menu.tabIndex = 0;
    // Keeps the accessibility bar above the shop's bottom bar and the banner.
    element('NagishLiBar')?.style.setProperty('margin-bottom', 'calc(var(--footer) + var(--banner, 0px))');
    const entries = [...menu.querySelectorAll<HTMLElement>('.dropdown')];
    const isOpen = (entry: HTMLElement) => String(!!entry.querySelector('.dropdown-menu.show'));
    entries.forEach((entry, index) => {
      const title = entry.querySelector('.dropdown-title');
      if (title) title.id = `nagishLi_${encodeURIComponent(title.innerHTML)}`;
      if (entry.hasAttribute('alt')) entry.setAttribute('alt', '');
      setAttributes(entry, {
        'uniq-id': String(index),
        role: 'menuitem',
        'aria-haspopup': 'true',
        'aria-expanded': isOpen(entry),
        'aria-labelledby': title?.id ?? '',
      });
      entry.addEventListener('click', () => {
        for (const each of entries) each.ariaExpanded = each === entry ? isOpen(entry) : 'false';
      });
    });

    const close = Object.assign(document.createElement('li'), { className: 'close_nagish' });
    close.addEventListener('click', () => {
      element('NagishLiLogo')?.click();
      setTimeout(() => element('NagishLiTag')?.style.setProperty('display', 'none'), AGAIN_AFTER);
    });
    menu.append(close);

    const strip = document.querySelector<HTMLElement>('#NagishLiTag #NagishLiBar #NagishLiBarStrip');
    if (strip) {
      setAttributes(strip, { 'aria-expanded': String(strip.classList.contains('open')) });
      strip.addEventListener('click', () => (strip.ariaExpanded = String(strip.ariaExpanded !== 'true')));
    }
    const buttons = [
      [strip, 'Accessibility component'],
      [element('NLZoomIn'), 'Increase font size'],
      [element('NLZoomOut'), 'Decrease font size'],
    ] as const;
    const labelButtons = () => {
      close.textContent = translate('nagish_close_component');
      for (const [button, text] of buttons)
        if (button) setAttributes(button, { role: 'button', 'aria-label': translate(text) });
    };
    labelButtons();
    this.events.on('config.language.set', labelButtons);
  }
}

function setAttributes(target: HTMLElement, attributes: Record<string, string>): void {
  for (const [name, value] of Object.entries(attributes)) target.setAttribute(name, value);
}

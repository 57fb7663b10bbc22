import { Component } from '@angular/core';

/**
 * The loading indicator of the whole page. It appears after a short delay, so that it doesn't flash during quick
 * requests.
 */
@Component({
  selector: 'loader',
  template: '',
  styles: `
    :host {
      position: fixed;
      z-index: 2000;
      inset: calc(50% - 20px) auto auto calc(50% - 20px);
      box-sizing: border-box;
      inline-size: 40px;
      block-size: 40px;
      border: 4px solid color-mix(in srgb, var(--theme-ink) 20%, transparent);
      border-block-start-color: var(--theme-ink);
      border-radius: 50%;
      /* Keeps the ring visible in front of a picture. */
      background: var(--surface);
      box-shadow: 0 0 0 6px var(--surface);
      visibility: hidden;
      pointer-events: none;
    }
    :host(.shown) {
      visibility: visible;
      transition: visibility 0s 300ms;
      animation: turn 800ms linear infinite;
    }
    @keyframes turn {
      to {
        rotate: 1turn;
      }
    }
  `,
})
export class Loader {}

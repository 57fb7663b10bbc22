import { inject } from '@angular/core';
import { Events } from '../frame/events';
import { isIos } from '../frame/shell/is-ios';
import { NativeShellService } from '../frame/shell/native-shell-service';

declare module '../frame/events' {
  interface AppEvents {
    /** The phone's keyboard covers the lower part of the page. */
    'keyboard.open': void;
    'keyboard.close': void;
  }
}

/**
 * Emits events when a phone's keyboard opens and closes, and scrolls the current field into view when it opens. Has no
 * effect on iPhones and in the phone app.
 */
export function handleOnScreenKeyboard(): void {
  const events = inject(Events);
  let isShown = false;
  events.on('keyboard.open', () => {
    isShown = true;
    document.body.classList.add('keyboard-shown');
    setTimeout(() => focusedField()?.scrollIntoView({ block: 'center', behavior: 'smooth' }), 100);
  });
  events.on('keyboard.close', () => {
    isShown = false;
    document.body.classList.remove('keyboard-shown');
  });
  // The code below notices the keyboard because the page becomes less high. On iPhones, the keyboard moves the page
  // instead. The phone app doesn't use this code either.
  if (inject(NativeShellService).shell || isIos()) return;

  let [screenHeight, height] = [screen.height, innerHeight];
  window.addEventListener('resize', () => {
    const isTurned = screen.height !== screenHeight;
    if (!isTurned && isShown && innerHeight > height) events.emit('keyboard.close');
    else if (!isTurned && !isShown && innerHeight < height && focusedField()) events.emit('keyboard.open');
    [screenHeight, height] = [screen.height, innerHeight];
  });
}

const focusedField = () => document.activeElement?.closest('input, textarea');

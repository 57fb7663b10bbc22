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

/** Emits events when a phone's keyboard opens and closes, and scrolls the current field into view. */
export function emitKeyboardEvents(): void {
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
  // In the phone app, the shell emits these events. In an iPhone's browser, the keyboard can't be noticed by the page's
  // size, because it moves the page instead of making it smaller.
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

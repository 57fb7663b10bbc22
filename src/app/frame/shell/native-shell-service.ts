import { Injectable } from '@angular/core';
import type { NativeShell } from './native-shell';

/** Gives access to the native shell in which the phone app runs. */
@Injectable({ providedIn: 'root' })
export class NativeShellService {
  /** Undefined in a browser. */
  readonly shell: NativeShell | undefined = globalThis.nativeShell;

  /** Resolves when the device is ready, or after 3 seconds. In a browser, it never resolves. */
  readonly ready = new Promise<NativeShell>(resolve => {
    const { shell } = this;
    if (!shell) return;
    document.addEventListener('deviceready', () => resolve(shell), { once: true });
    setTimeout(() => resolve(shell), 3000);
  });
}

import { Injectable } from '@angular/core';
import type { NativeShell } from './native-shell';

/** The phone app's shell around the page. */
@Injectable({ providedIn: 'root' })
export class NativeShellService {
  /** Absent in a browser. */
  readonly shell: NativeShell | undefined = globalThis.nativeShell;

  /** Settles when the device is ready, at the latest after 3 seconds; never in a browser. */
  readonly ready = new Promise<NativeShell>(resolve => {
    const { shell } = this;
    if (!shell) return;
    document.addEventListener('deviceready', () => resolve(shell), { once: true });
    setTimeout(() => resolve(shell), 3000);
  });
}

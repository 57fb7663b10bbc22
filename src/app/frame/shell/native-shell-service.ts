import { Injectable, NgZone, inject } from '@angular/core';
import type { NativeShell } from './native-shell';

/** The phone app's shell around the page. */
@Injectable({ providedIn: 'root' })
export class NativeShellService {
  /** Absent in a browser. */
  readonly shell: NativeShell | undefined = globalThis.nativeShell;
  /** Settles when the device is ready; never in a browser. */
  readonly ready: Promise<NativeShell>;

  constructor() {
    const zone = inject(NgZone);
    this.ready = new Promise(resolve => {
      const settle = () => {
        const shell = this.shell ?? globalThis.nativeShell;
        if (shell) zone.run(() => resolve(shell));
      };
      document.addEventListener('deviceready', settle, { once: true });
      // Some devices lose the event.
      setTimeout(settle, 3000);
    });
  }
}

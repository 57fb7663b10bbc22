import { Injectable, inject } from '@angular/core';
import type { NativeShell, PermissionKind } from '../shell/native-shell';
import { NativeShellService } from '../shell/native-shell-service';
import { wait } from '../wait';

export const PERMISSIONS = {
  NOTIFICATIONS: 'NOTIFICATIONS',
  LOCATION: 'LOCATION',
  CAMERA: 'CAMERA',
  TRACKING: 'TRACKING',
} as const;
export type Permission = keyof typeof PERMISSIONS;

/** How many seconds to wait for the shopper's answer to a prompt, before the next prompt may open. */
const PATIENCE = { NOTIFICATIONS: 30, LOCATION: 10, CAMERA: 10, TRACKING: 30 };

/** Makes sure that the phone's prompts for permissions open one after another. */
@Injectable({ providedIn: 'root' })
export class DialogAvailability {
  private readonly native = inject(NativeShellService);
  private turn: Promise<unknown> = Promise.resolve();

  /**
   * Resolves when the caller may open the prompt for this permission. That is at once in a browser, and in a phone app
   * whose shell can't report all permissions.
   */
  async requestDialog(permission: Permission): Promise<void> {
    const shell = this.native.shell && (await this.native.ready);
    if (!shell?.permissions || !shell.trackingTransparency) return;
    const before = this.turn;
    this.turn = before.then(() => waitUntilDecidedOrLate(shell, permission));
    await before;
  }
}

async function waitUntilDecidedOrLate(shell: NativeShell, permission: Permission): Promise<void> {
  for (let second = 0; second < PATIENCE[permission]; second++) {
    await wait(1000);
    if (await isDecided(shell, permission).catch(() => false)) break;
  }
  await wait(500);
}

async function isDecided({ permissions, trackingTransparency }: NativeShell, permission: Permission): Promise<boolean> {
  if (permission === 'TRACKING') return (await trackingTransparency!.getState()).isDetermined;
  return (await permissions!.getStatus(permission.toLowerCase() as PermissionKind)) !== 'not_requested';
}

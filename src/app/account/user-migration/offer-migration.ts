import { inject } from '@angular/core';
import { Config } from '../../frame/config/config';
import { tryParseJson } from '../../frame/json';
import { onDevice } from '../../frame/kept';
import { quietly } from '../../frame/quietly';
import { Session } from '../session';
import { Migration, UserMigrationDialog } from './user-migration-dialog';

const AGAIN_AFTER = 5 * 60 * 1000;

/**
 * Offers guests to take over their account from the retailer's former shop. Does so only if the settings embedded in
 * the page allow it.
 */
export async function offerMigration(): Promise<void> {
  const [config, migration, session] = [inject(Config), inject(UserMigrationDialog), inject(Session)];
  // The settings embedded in the page may still be unparsed texts.
  const isOffered = String(qv.mobileData.retailer?.settings.isUserMigrationEnabled) === 'true';
  if (!isOffered || session.getUserLoginData()) return;
  const { hide, initialTime } = tryParseJson<Migration>(onDevice.getItem('migration'), {});
  if (hide || (initialTime && Date.now() - new Date(initialTime).getTime() < AGAIN_AFTER)) return;
  await config.waitForInit();
  setTimeout(() => quietly(migration.goToUserMigrationDialog()), 500);
}

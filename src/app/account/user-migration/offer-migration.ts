import { inject } from '@angular/core';
import { Config } from '../../frame/config/config';
import { LocalStorage } from '../../frame/local-storage';
import { Session } from '../session';
import { Migration, UserMigrationDialog } from './user-migration-dialog';

const AGAIN_AFTER = 5 * 60 * 1000;

/** Offers guests to take over their account of the retailer's former shop, where its page says so from the start. */
export async function offerMigration(): Promise<void> {
  const [config, migration, storage, session] = [
    inject(Config),
    inject(UserMigrationDialog),
    inject(LocalStorage),
    inject(Session),
  ];
  // The page's own record may not have been parsed yet.
  const isOffered = String(qv.mobileData.retailer?.settings.isUserMigrationEnabled) === 'true';
  if (!isOffered || session.getUserLoginData()) return;
  const { hide, initialTime } = storage.getItem<Migration>('migration') ?? {};
  if (hide || (initialTime && Date.now() - new Date(initialTime).getTime() < AGAIN_AFTER)) return;
  await config.waitForInit();
  setTimeout(() => migration.goToUserMigrationDialog().catch(() => undefined), 500);
}

import { Component, inject } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { Events } from '../../frame/events';
import { TranslatePipe } from '../../frame/filters/translate';
import { ALL_COOKIES, CookieCategories, TrackingPermission, TrackingTransparency } from '../tracking-transparency';

declare module '../../frame/events' {
  interface AppEvents {
    /** Emitted when the shopper accepts cookies, before these are stored. No code listens to this event so far. */
    'util.cookieWall.event': { approvedCookies: CookieCategories };
  }
}

/** The dialog that asks for consent to cookies. The shopper accepts all, chooses some, or refuses by closing it. */
@Component({
  selector: 'cookie-wall',
  imports: [FormsModule, QvDialog, TranslatePipe],
  templateUrl: './cookie-wall.html',
  styleUrl: './cookie-wall.scss',
})
export class CookieWall {
  private readonly dialog = inject(OpenDialog);
  private readonly events = inject(Events);
  private readonly tracking = inject(TrackingTransparency);

  protected isMainView = true;
  protected cookies: CookieCategories = {
    marketing: false,
    additionalFeatures: false,
    audienceMeasurement: false,
    googleAnalytics: true,
  };
  protected readonly choices = [
    {
      name: 'marketing',
      label: 'Marketing',
      text: 'Marketing cookies are used to improve the relevance of the ads you see and to make sure that you do not see the same ad multiple times.',
    },
    {
      name: 'additionalFeatures',
      label: 'Additional features',
      text: 'These cookies make it possible to activate additional features on the site, for example to facilitate your purchases.',
    },
    {
      name: 'audienceMeasurement',
      label: 'Audience measurement',
      text: 'These cookies allow us to obtain navigation statistics on our site. We use this data to identify possible malfunctions of the site, to improve the site, for marketing purposes, and in order to personalize your experience on the site.',
    },
    {
      name: 'googleAnalytics',
      label: 'Google analytics',
      text: 'These cookies allow us to obtain statistics on the number of visits to our site (e.g., number of visits, most viewed pages, etc.). We use this data to understand our users better, check the performance of our content, get insights, and identify possible malfunctions of the site to make improvements.',
    },
  ] as const;

  protected readonly cancel = () => this.close({ isTrackingAllowed: false });

  protected accept(): void {
    this.events.emit('util.cookieWall.event', { approvedCookies: { ...this.cookies } });
    // Stores the consent before the dialog has closed, because the shopper may leave the page in the meantime.
    this.tracking.storeAcceptedCookies(this.cookies);
    this.close({ isTrackingAllowed: true });
  }

  protected acceptAll(): void {
    this.cookies = { ...ALL_COOKIES };
    this.accept();
  }

  private close(permission: TrackingPermission): void {
    this.dialog.hide(permission);
  }
}

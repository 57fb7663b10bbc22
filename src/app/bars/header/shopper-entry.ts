import { Component, inject } from '@angular/core';
import { AnchorUISref, UISref } from '@uirouter/angular';
import { LoginDialog } from '../../account/login-dialog';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { quietly } from '../../frame/quietly';

/**
 * The login button, or a link to the shopper's account. It is only visible in a wide window. The side menu contains
 * both, too.
 */
@Component({
  selector: 'shopper-entry',
  imports: [AnchorUISref, QvIcon, TranslatePipe, UISref],
  template: `
    @if (session.getUserLoginData()) {
      <a uiSref="app.account">
        <qv-icon name="ms-account-circle" />
        <span dir="auto">{{ user.settings.firstName || ('Account' | translate) }}</span>
      </a>
    } @else {
      <button type="button" (click)="login()">
        <qv-icon name="ms-account-circle" />
        {{ 'Login' | translate }}
      </button>
    }
  `,
  styles: `
    :host {
      display: none;

      @media (width >= 1000px) {
        display: block;
      }
    }

    :is(a, button) {
      display: flex;
      gap: var(--s2);
      align-items: center;
      min-height: var(--tap);
      padding-inline: var(--s3);
      border-radius: var(--radius);
      color: inherit;
      font-size: var(--size-s);
      font-weight: var(--strong);
      text-decoration: none;

      &:active {
        background: color-mix(in srgb, currentcolor 12%, transparent);
      }

      &:focus-visible {
        outline-color: currentcolor;
        outline-offset: -4px;
      }
    }

    span {
      max-width: 120px;
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }
  `,
})
export class ShopperEntry {
  private readonly dialog = inject(LoginDialog);
  protected readonly session = inject(Session);
  protected readonly user = inject(User);

  protected login(): void {
    quietly(this.dialog.goToLoginDialog());
  }
}

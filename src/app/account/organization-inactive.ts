import { Component, inject, input } from '@angular/core';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDialog } from '../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../frame/filters/translate';

/** By what is wrong: the organisation is switched off, it has no branches, or the shopper has no organisation. */
const MESSAGES = {
  1: ['Sorry, your organization account is inactive'],
  2: ['Sorry, there are no branches assigned to this organization', 'Please contact your organization admin'],
  3: [
    'Sorry, this website is for organization users only',
    'You user is not assigned to an organization',
    'Please contact your organization admin',
  ],
} as const;

/** Says why the shopper's organisation can't buy; whoever opens it logs the shopper out afterwards. */
@Component({
  selector: 'qv-organization-inactive',
  imports: [QvDialog, TranslatePipe],
  template: `
    <qv-dialog [heading]="('Welcome' | translate) + ' ' + username()" [close]="null">
      <p>{{ organizationName() }}</p>
      @for (text of messages[messageType()]; track text) {
        <p [class.hint]="!$first">{{ text | translate }}</p>
      }
      <button type="button" class="button" actions (click)="design.hide()">{{ 'Logout' | translate }}</button>
    </qv-dialog>
  `,
  styles: 'p { margin-block-end: var(--s2); }',
})
export class OrganizationInactive {
  protected readonly design = inject(MDesign);
  protected readonly messages = MESSAGES;
  readonly messageType = input.required<keyof typeof MESSAGES>();
  readonly username = input.required<string>();
  readonly organizationName = input<string>();
}

import { CdkAccordionItem } from '@angular/cdk/accordion';
import { Component, inject, input } from '@angular/core';
import { QvIcon } from '../../frame/icons/icon';

/** A part of the account: its heading opens it and closes the one that was open. What is typed in it stays. */
@Component({
  selector: 'account-section',
  imports: [QvIcon],
  hostDirectives: [CdkAccordionItem],
  template: `
    <h2 class="rows">
      <button type="button" [attr.aria-expanded]="item.expanded" [attr.aria-controls]="item.id" (click)="item.toggle()">
        {{ heading() }}
        <qv-icon class="onward" name="qv-icons-arrow-down-thin" />
      </button>
    </h2>
    <div class="body" [id]="item.id" [hidden]="!item.expanded"><ng-content /></div>
  `,
  styleUrl: './account-section.scss',
})
export class AccountSection {
  protected readonly item = inject(CdkAccordionItem);
  readonly heading = input.required<string>();

  open(): void {
    this.item.open();
  }
}

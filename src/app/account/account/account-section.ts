import { CdkAccordionItem } from '@angular/cdk/accordion';
import { Component, Injector, inject, input } from '@angular/core';
import { QvIcon } from '../../frame/icons/icon';
import { stayInPlace } from '../../frame/widgets/stay-in-place';

/** A part of the account: its heading opens it and closes the one that was open. What is typed in it stays. */
@Component({
  selector: 'account-section',
  imports: [QvIcon],
  hostDirectives: [CdkAccordionItem],
  template: `
    <h2 class="rows">
      <button
        #button
        type="button"
        [attr.aria-expanded]="item.expanded"
        [attr.aria-controls]="item.id"
        (click)="toggle(button)"
      >
        {{ heading() }}
        <qv-icon class="onward" name="qv-icons-arrow-down-thin" />
      </button>
    </h2>
    <div class="body" [id]="item.id" [hidden]="!item.expanded"><ng-content /></div>
  `,
  styleUrl: './account-section.scss',
})
export class AccountSection {
  private readonly injector = inject(Injector);
  protected readonly item = inject(CdkAccordionItem);
  readonly heading = input.required<string>();

  /** The section above may close with that. */
  protected toggle(button: HTMLElement): void {
    void stayInPlace(button, () => this.item.toggle(), this.injector);
  }

  open(): void {
    this.item.open();
  }
}

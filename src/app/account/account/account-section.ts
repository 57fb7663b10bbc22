import { CdkAccordionItem } from '@angular/cdk/accordion';
import { Component, Injector, inject, input } from '@angular/core';
import { QvIcon } from '../../frame/icons/icon';
import { keepInPlaceDuring } from '../../frame/widgets/stay-in-place';

/**
 * A collapsible section of the account screen. Opening it closes the section that was open. Closed sections keep what
 * was typed.
 */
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

  /**
   * Opens or closes the section. Keeps the tapped heading in place, even if a section above it closes at the same time.
   */
  protected toggle(button: HTMLElement): void {
    void keepInPlaceDuring(button, () => this.item.toggle(), this.injector);
  }

  open(): void {
    this.item.open();
  }
}

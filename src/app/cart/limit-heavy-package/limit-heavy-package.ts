import { Component, inject, input } from '@angular/core';
import { MDesign } from '../../frame/dialogs/m-design';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';

/** Says how many products with a tag one order may hold. */
@Component({
  selector: 'qv-limit-heavy-package',
  imports: [QvDialog, QvIcon, TranslatePipe],
  templateUrl: './limit-heavy-package.html',
  styleUrl: './limit-heavy-package.scss',
})
export class LimitHeavyPackageDialog {
  private readonly design = inject(MDesign);
  readonly maxQuantity = input.required<number>();
  readonly displayName = input<string>();
  readonly iconUrl = input<string>();

  protected hide(): void {
    this.design.cancel();
  }
}

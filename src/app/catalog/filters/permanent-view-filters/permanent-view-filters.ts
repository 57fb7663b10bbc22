import { Component, Injector, inject, input } from '@angular/core';
import { Session } from '../../../account/session';
import { DeliveryMode } from '../../../areas/delivery-mode';
import { Config } from '../../../frame/config/config';
import { OpenDialog } from '../../../frame/dialogs/open-dialog';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../../frame/filters/filters';
import { QvIcon } from '../../../frame/icons/icon';
import { task } from '../../../frame/task';
import { focusHeading } from '../../../frame/widgets/focus-heading';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { PermanentFilters } from '../../../product/permanent-filters';
import type { FilterGroup, PagedGroups } from '../permanent-filters-groups';
import type { ProductTag } from '../../../product/product-tag';
import { ProductTagPipe, QvProductTags } from '../../../product/product-tags';
import { ScrolledToEnd } from '../../lists/scrolled-to-end';
import { isTagLocked, isTagOffered } from '../tag-rules';
import { wait } from '../../../frame/wait';

const GROUPS_AT_ONCE = 3;
const SAVING_MS = 1000;

/**
 * Dialog in which the shopper chooses the tags that filter the whole shop. After saving, it shows the chosen tags, or
 * closes if there are none.
 */
@Component({
  selector: 'qv-permanent-view-filters',
  imports: [FILTERS, LoadFailed, ProductTagPipe, QvDialog, QvIcon, ScrolledToEnd],
  templateUrl: './permanent-view-filters.html',
  styleUrl: './permanent-view-filters.scss',
})
export class PermanentViewFiltersCtrl {
  private readonly config = inject(Config);
  private readonly delivery = inject(DeliveryMode);
  private readonly filters = inject(PermanentFilters);
  private readonly injector = inject(Injector);
  protected readonly dialog = inject(OpenDialog);
  private readonly tags = inject(QvProductTags);
  private readonly session = inject(Session);

  readonly source = input.required<PagedGroups>();
  protected groups: FilterGroup[] = [];
  /** The ids of the ticked tags. Changes have no effect until the shopper saves them. */
  protected readonly selectedProductTags = new Set(this.filters.productTags);
  protected saved = false;
  protected readMoreLegal = false;
  private total = Infinity;

  protected get texts() {
    const { retailer, language } = this.config;
    return retailer?.permanentViewFiltersTexts?.[language.id];
  }

  /** The tags that filter the whole shop, sorted by priority. */
  protected get activeFilterTags(): ProductTag[] {
    return this.filters.productTags
      .flatMap(id => this.tags.productTag(id) ?? [])
      .sort((a, b) => (a.priority ?? 0) - (b.priority ?? 0));
  }

  protected readonly loadGroups = task(async () => {
    if (this.groups.length >= this.total) return;
    const { total, groups } = await this.source().get(this.groups.length, GROUPS_AT_ONCE);
    this.total = total;
    this.groups = [...this.groups, ...groups.map(group => ({ ...group, productTags: this.offeredTags(group) }))];
  });

  protected toggle(id: number): void {
    if (!this.selectedProductTags.delete(id)) this.selectedProductTags.add(id);
  }

  protected readonly save = task(async () => {
    const ids = [...this.selectedProductTags];
    await Promise.all([this.filters.addProductTagsFilters(ids, true), wait(SAVING_MS)]);
    this.saved = true;
    if (!ids.length) this.dialog.cancel();
    else focusHeading(this.injector, 'qv-permanent-view-filters .store');
  });

  protected goBackToFilters(): void {
    this.saved = false;
    focusHeading(this.injector, 'qv-permanent-view-filters');
  }

  protected clearAll(): void {
    for (const id of this.selectedProductTags) if (!isTagLocked(id, this.delivery)) this.selectedProductTags.delete(id);
    void this.save();
  }

  private offeredTags({ productTags }: FilterGroup): FilterGroup['productTags'] {
    return productTags
      .filter(({ productTagId }) => isTagOffered(productTagId, this.config.retailer, this.session))
      .map(({ productTagId }) => ({ productTagId, isDisabled: isTagLocked(productTagId, this.delivery) }));
  }
}

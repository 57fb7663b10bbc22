import { Component, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { FILTERS } from '../../../frame/filters/filters';
import { QvIcon } from '../../../frame/icons/icon';
import { IMAGES_PATHS } from '../../../frame/images';
import { task } from '../../../frame/task';
import { Offers, SpecialCategory } from '../offers';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { ToolBar } from '../../filters/tool-bar/tool-bar';

/** The screen with the categories of specials. */
@Component({
  selector: 'qv-special-categories',
  imports: [FILTERS, LoadFailed, QvIcon, ToolBar],
  templateUrl: './special-categories.html',
  styleUrl: './special-categories.scss',
})
export class SpecialCategoriesCtrl {
  private readonly offers = inject(Offers);
  private readonly state = inject(StateService);
  protected readonly poster = IMAGES_PATHS.SALES_POSTER;
  protected categories?: SpecialCategory[];

  constructor() {
    void this.load();
  }

  protected readonly load = task(async () => {
    this.categories = (await this.offers.getSpecialCategories()).filter(({ totalSpecials }) => totalSpecials);
  });

  protected setCategoryInfo(categoryId: number): void {
    this.state.go('app.specials.categories', { categoryId });
  }
}

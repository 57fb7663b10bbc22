import { Component, inject, input } from '@angular/core';
import { Promotions } from '../../../analytics/promotions';
import { QvDialogUrlManager } from '../../../frame/dialogs/url-dialogs';
import { FILTERS } from '../../../frame/filters/filters';
import { IMAGES_PATHS } from '../../../frame/images';
import { quietly } from '../../../frame/quietly';
import { Links } from '../../../frame/routing/links';
import { QvIframe } from '../../../frame/widgets/iframe';
import { QvOutOfView } from '../../../frame/widgets/out-of-view';
import { Ribbon } from '../../../frame/widgets/ribbon';
import type { Bumper } from '../../../product/bumper';

/** A recipe, video or banner between the products of a list, as high as their tiles. */
@Component({
  selector: 'qv-bumper-tile',
  imports: [FILTERS, QvIframe, QvOutOfView, Ribbon],
  templateUrl: './bumper-tile.html',
  styleUrl: './bumper-tile.scss',
})
export class BumperTile {
  private readonly links = inject(Links);
  private readonly promotions = inject(Promotions);
  private readonly urlDialogs = inject(QvDialogUrlManager);
  readonly bumper = input.required<Bumper>();
  protected readonly images = IMAGES_PATHS;

  protected openAndTrackRecipe(): void {
    const { id, events } = this.bumper();
    this.promotions.firePromotionEvent(this.bumper(), 'recipe');
    const params = { recipe: id, events: events ? JSON.stringify(events) : null };
    quietly(this.urlDialogs.setDialogParams(params));
  }

  protected openAndTrackBanner(): void {
    this.links.goToBannerHref(this.bumper().url);
    this.promotions.firePromotionEvent(this.bumper(), 'banner');
  }

  protected playAndTrackVideo(): void {
    this.bumper().isPlaying = true;
    this.promotions.firePromotionEvent(this.bumper(), 'video');
  }
}

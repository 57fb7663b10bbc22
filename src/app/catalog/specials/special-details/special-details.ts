import { Component, Injector, OnInit, inject, input, runInInjectionContext } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Cart } from '../../../cart/cart';
import type { SpecialReminder } from '../../../cart/types';
import { Config } from '../../../frame/config/config';
import { OpenDialog } from '../../../frame/dialogs/open-dialog';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { QvDialogUrlManager } from '../../../frame/dialogs/url-dialogs';
import { FILTERS } from '../../../frame/filters/filters';
import { PagesEnd } from '../../lists/pages-end/pages-end';
import { ProductList } from '../../lists/product-list/product-list';
import { SpecialText } from '../promotion/special-text';
import { specialName } from '../../../product/special-texts';
import { Buckets, cartProgress } from './buckets';
import { SpecialBuckets } from './special-buckets';
import { SpecialPages } from './special-pages';

/** The details of a special: the products that the shopper has to buy for it, and its gifts. */
@Component({
  selector: 'qv-special-details',
  imports: [FILTERS, PagesEnd, ProductList, QvDialog, SpecialBuckets, SpecialText],
  templateUrl: './special-details.html',
  styleUrl: './special-details.scss',
})
export class SpecialDetailsCtrl implements OnInit {
  private readonly cart = inject(Cart);
  protected readonly config = inject(Config);
  private readonly injector = inject(Injector);
  private readonly state = inject(StateService);
  private readonly urlDialogs = inject(QvDialogUrlManager);
  readonly specialId = input.required<number>();
  readonly showProductsFrom = input<string>();

  protected pages!: SpecialPages;
  /** Whether the gifts are visible instead of the products to buy. */
  protected showGifts = !!inject(OpenDialog).restoreAndKeep('gifts', (): boolean => this.showGifts);
  private progress: Partial<Buckets> = {};
  protected readonly name = specialName;
  protected readonly closeGifts = () => void (this.showGifts = false);
  protected readonly hide = () => void this.urlDialogs.backClose();

  ngOnInit(): void {
    const options = {
      special: this.specialId(),
      showProductsFrom: this.showProductsFrom(),
      name: 'Special Details Dialog',
      currentPurchase: 0,
      onChange: (isLoaded: boolean) => this.updateProgressAndView(isLoaded),
      // The special no longer exists. Opens the special's own screen, which leads on to the current specials.
      onGone: () => void this.state.go('app.specials.special', { ssid: this.specialId() }),
    };
    this.pages = runInInjectionContext(this.injector, () => new SpecialPages(options));
  }

  private updateProgressAndView(isLoaded: boolean): void {
    const { special, items } = this.pages;
    this.progress = special!.hasMultipleBuckets
      ? this.pages.updateFromCart()
      : cartProgress(this.cart.getLines(), items);
    if (!isLoaded) return;
    const { inCart, onProducts } = this.cart.specialReminders;
    const hasUnchosenGift = (reminder?: SpecialReminder) =>
      reminder?.awarded && !reminder.isUsedRemainder && reminder.isBuyAndGetType;
    if (inCart && (hasUnchosenGift(inCart[special!.id]) || hasUnchosenGift(onProducts?.[special!.id])))
      this.showGifts = true;
  }

  protected get hasGifts(): boolean {
    return !!this.pages.gifts.length;
  }

  private get reminder(): SpecialReminder | undefined {
    return this.cart.specialReminders.onProducts?.[this.specialId()];
  }

  /**
   * Whether the cart contains enough for the gift. This is calculated only for specials with several groups of products
   * to buy, and false for all others.
   */
  private get isEnoughForGift(): boolean {
    return !!this.progress.isGiftAbsolute && !!this.progress.isTotalPurchaseEnoughForGift;
  }

  /** Whether the button that shows the gifts is enabled. */
  protected get canChooseGifts(): boolean {
    const { reminder, progress } = this;
    if (this.isEnoughForGift) return true;
    if (this.showGifts) return false;
    return progress.quantity ? !reminder || reminder.showProductsFrom === 'gifts' : !!reminder;
  }

  protected get canFinish(): boolean {
    const { reminder, progress, showGifts } = this;
    const isPending = !!reminder && !reminder.awarded;
    // The quantity is 0 for products that are sold only by weight.
    const isStarted = !!(progress.quantity || progress.total);
    if (this.pages.special?.hasMultipleBuckets && (!isStarted || isPending)) return false;
    return this.isEnoughForGift || !(showGifts ? isPending : this.hasGifts);
  }
}

import { Location } from '@angular/common';
import { Injectable, Injector, inject } from '@angular/core';
import { TransitionService } from '@uirouter/angular';
import { isAtPaymentScreen } from '../areas/asked-later';
import { AREA_KEY, ChosenArea, isStoredAreaChosen } from '../areas/chosen-area';
import type { GivenArea } from '../areas/choose-area/area-choice';
import { loadChooseArea } from '../areas/choose-area-look';
import { CHOOSE_AREA_EVENT } from '../areas/enums';
import { UpcomingDelivery } from '../areas/upcoming-delivery';
import { isOpen, visibleBranches } from '../areas/usable-areas';
import { Session } from '../account/session';
import { Cart } from '../cart/cart';
import { roundQuantity, isProduct } from '../cart/line';
import type { CartLine } from '../cart/types';
import { Config } from '../frame/config/config';
import { pathOf } from '../frame/config/start-address';
import type { Branch } from '../frame/config/types';
import { MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import { loadWithRetries } from '../frame/later';
import { quietly } from '../frame/quietly';
import { Destination } from '../frame/routing/destination';
import { withoutLanguage } from '../frame/routing/language-path';
import { wait } from '../frame/wait';
import { OrderEdit } from '../orders/edit/order-edit';

/**
 * How long the next dialogs at the start of the app wait until the area dialog is visible, in milliseconds. A dialog
 * that a link has opened may delay the area dialog.
 */
const PATIENCE_MS = 10_000;

/** Asks for the delivery area when the retailer wants to know it: at the start, or with the first product. */
@Injectable({ providedIn: 'root' })
export class AreaPrompts {
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly destination = inject(Destination);
  private readonly edit = inject(OrderEdit);
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);
  private readonly location = inject(Location);
  private readonly upcoming = inject(UpcomingDelivery);
  private mustUpdate?: Promise<boolean>;
  private isChecked = false;

  /**
   * Asks for the area when the first product is added to the cart, if the retailer wants to know the area only then.
   * Doesn't ask if `mustUpdate` resolves to true, because the phone app must be updated first.
   */
  askWithFirstProductIfWanted(mustUpdate: Promise<boolean>): void {
    const { branchAreaId, chooseAreaEvent } = this.chosen;
    this.mustUpdate = mustUpdate.finally(() => (this.isChecked = true));
    const isWantedLater = chooseAreaEvent === CHOOSE_AREA_EVENT.CART_ACTIVITY;
    if (!this.config.multiRetailers.is && !branchAreaId && isWantedLater) this.askWithFirstProduct();
  }

  /**
   * Opens the area dialog if it is needed at the start. Waits until the dialog is visible, but no longer than
   * `PATIENCE_MS`.
   */
  async askAtStart(): Promise<void> {
    const { branch, branchAreaId, chooseAreaEvent } = this.chosen;
    const { multiRetailers } = this.config;
    const isWantedNow = chooseAreaEvent === CHOOSE_AREA_EVENT.ENTER_SITE;
    // In a shop with several retailers, a default area isn't enough: the shopper has to choose one. The choice is
    // stored, so they aren't asked again after a reload.
    const isAsked = !branch || (multiRetailers.is && !isStoredAreaChosen()) || (!branchAreaId && isWantedNow);
    const isLeftOut = isWantedNow && this.isDialogDisabledOn(pathOf(this.location.path()));
    const closed = isAsked && this.openAreaDialog(false, isLeftOut ? this.setDefaultArea() : undefined);
    if (isWantedNow) this.askOnScreens();
    // While the shopper is paying, the dialog opens later. Don't wait for it.
    if (!closed || isAtPaymentScreen(this.destination)) return;
    const late = wait(PATIENCE_MS);
    await Promise.race([closed, this.events.next('mDesign.shown'), late]);
  }

  private askOnScreens(): void {
    this.injector.get(TransitionService).onStart({}, transition => {
      const path = this.destination.urlOf([transition.to().name!, transition.params()]);
      const isChosen = this.chosen.branch && this.chosen.branchAreaId;
      if (!transition.dynamic() && !isChosen && !this.isDialogDisabledOn(path) && !this.design.activeDialog)
        void this.openAreaDialog(false);
    });
  }

  private isDialogDisabledOn(path: string): boolean {
    // Ignores the language in "/en/". Otherwise, the home screen would be on any list that contains "/en/specials".
    return checkPopupDisabledUrls(withoutLanguage(path), this.config.retailer?.settings.chooseAreaPopupDisabledUrls);
  }

  /**
   * Opens the area dialog, and waits until it has closed. With `area`, chooses that area without a dialog. Returns
   * false if the dialog was already open, has no area to offer, or mustn't open on the current screen.
   */
  private async openAreaDialog(allowClosing: boolean, area?: GivenArea): Promise<boolean> {
    // There may be no area to choose, because all branches are closed today, or because they are for organisations, and
    // the shopper still has to log in. The dialog would say that nobody delivers to their city, and might lock them out.
    const { chosen, config } = this;
    if (chosen.branch && !config.multiRetailers.is && !this.openBranches.length) return false;
    // Loads the content of the dialog at the same time as `ChooseAreaDialog`, because a new visitor has to wait for
    // both.
    quietly<unknown>(loadChooseArea(config.advancedAreaAvailabilityEnabled));
    const { ChooseAreaDialog } = await loadWithRetries(() => import('../areas/choose-area-dialog'));
    const closed = this.injector.get(ChooseAreaDialog).show({ allowClosing, area });
    await quietly(closed);
    return !!closed;
  }

  /**
   * Chooses the first area of the first branch that is open to the shopper, for pages on which the area dialog mustn't
   * open.
   */
  private setDefaultArea(): GivenArea | undefined {
    const { retailer } = this.config;
    const branch = this.openBranches.at(0);
    const area = branch?.areas?.[0];
    if (!retailer || !area) return undefined;
    this.chosen.setBranch(branch);
    this.chosen.setLocalStorageItem(AREA_KEY, area.id);
    return { ...area, branch, retailer };
  }

  private get openBranches(): Branch[] {
    const { retailer } = this.config;
    const own = this.injector.get(Session).getUserLoginData()?.organizationBranches ?? null;
    return retailer ? visibleBranches(retailer, own).filter(isOpen) : [];
  }

  private askWithFirstProduct(): void {
    // The quantities that were added on this device before the shopper has chosen an area, by the lines' keys.
    const entered = new Map<string, number>();
    let isAsked = false;
    const noted = this.events.on('cart.lines.quantityChanged.click', ({ lines }) => {
      for (const { id, quantity, oldQuantity } of lines)
        entered.set(id, Math.max((entered.get(id) ?? 0) + quantity - oldQuantity, 0));
    });
    const added = this.events.on('cart.lines.add', ({ lines, isNew, isSecondTime }) => {
      // Fees, coupons and a membership need no area.
      const products = lines.filter(isProduct);
      if (isNew) for (const { id, quantity } of products) entered.set(id, quantity);
      if (isSecondTime || isAsked || !products.length) return;
      isAsked = true;
      void this.askAreaOrRemoveProducts(entered).finally(() => [noted, added].forEach(off => off()));
    });
  }

  private async askAreaOrRemoveProducts(entered: ReadonlyMap<string, number>): Promise<void> {
    const isLate = this.upcoming.fetchingUserArea || !this.isChecked;
    if (this.upcoming.fetchingUserArea) await this.events.next('user.fetchArea.finish');
    // Lets the code that has added the product continue first, because it may be about to choose an area.
    await wait(0);
    if (await this.mustUpdate) return;
    // The shopper may have opened the area dialog themselves meanwhile.
    while (isLate && this.design.activeDialog) await this.events.next('mDesign.closed');
    const isChosen = () => !!this.chosen.branch && !!this.chosen.branchAreaId;
    if (isChosen() || this.edit.isOn) return;
    const hasOpened = await this.openAreaDialog(true);
    if (isChosen()) return;
    if (hasOpened) this.removeAddedProducts(entered);
    this.askWithFirstProduct();
  }

  /**
   * Removes what was added on this device, because nothing can be bought without an area. What other devices have added
   * stays.
   */
  private removeAddedProducts(entered: ReadonlyMap<string, number>): void {
    const { cart } = this;
    const gone: CartLine[] = [];
    for (const [id, quantity] of entered) {
      const line = cart.lines[id];
      if (!line) continue;
      const rest = roundQuantity(line.quantity - quantity);
      if (rest <= 0) gone.push(line);
      else cart.quantityChanged(Object.assign(line, { quantity: rest }));
    }
    quietly(cart.removeLines(gone, true));
  }
}

/**
 * Whether this URL is on the retailer's list of pages on which the area dialog mustn't open. Ignores the URL's last
 * character, so "/specials/" is found even if the list contains "/specials".
 */
const checkPopupDisabledUrls = (url: string, list?: string): boolean =>
  url !== '/' && !!list?.trim().includes(url.slice(0, -1));

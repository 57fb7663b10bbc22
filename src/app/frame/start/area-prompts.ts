import { Injectable, Injector, inject } from '@angular/core';
import { TransitionService } from '@uirouter/angular';
import { CHOOSE_AREA_EVENT, DELIVERY_TYPES } from '../../areas/enums';
import { Cart } from '../../cart/cart';
import { Config } from '../config/config';
import { MDesign } from '../dialogs/m-design';
import { Events } from '../events';
import { Root } from '../root';

/** Asks for the delivery area when the retailer wants to know it: at the start, or with the first product. */
@Injectable({ providedIn: 'root' })
export class AreaPrompts {
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);
  private readonly root = inject(Root);

  start(): void {
    const { branch, branchAreaId, chooseAreaEvent, multiRetailers } = this.config;
    const isWantedNow = chooseAreaEvent === CHOOSE_AREA_EVENT.ENTER_SITE;
    if (!multiRetailers.is && !branchAreaId && chooseAreaEvent === CHOOSE_AREA_EVENT.CART_ACTIVITY) {
      this.askWithFirstProduct();
    }
    if (!branch || multiRetailers.is || (!branchAreaId && isWantedNow)) {
      const isLeftOut = isWantedNow && this.isLeftOut(location.pathname);
      void this.ask(false, isLeftOut ? this.takeDefaultArea() : undefined);
    }
    if (!isWantedNow) return;
    inject(TransitionService).onStart({}, transition => {
      const path = transition.router.stateService.href(transition.to(), transition.params()) ?? '/';
      const isChosen = this.config.branch && this.config.branchAreaId;
      if (!transition.dynamic() && !isChosen && !this.isLeftOut(path) && !this.design.activeDialog) void this.ask(false);
    });
  }

  private isLeftOut(path: string): boolean {
    return checkPopupDisabledUrls(path, this.config.retailer?.settings.chooseAreaPopupDisabledUrls);
  }

  /** Answers whether the dialog opened; it may have a reason not to. Settles when it has closed. */
  private async ask(allowClosing: boolean, area?: DefaultArea): Promise<boolean> {
    const { ChooseAreaDialog } = await import('../../areas/choose-area-dialog');
    const closed = this.injector.get(ChooseAreaDialog).show(allowClosing, false, null, false, area);
    await closed?.catch(() => undefined);
    return !!closed;
  }
}

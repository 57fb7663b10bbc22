import { Location } from '@angular/common';
import { Injectable, inject } from '@angular/core';
import { StateService, TransitionService, UIRouterGlobals } from '@uirouter/angular';
import { BranchChoice } from './branch-choice';
import { AREA_KEY, ChosenArea } from './chosen-area';
import { Cart } from '../cart/cart';
import { Config } from '../frame/config/config';
import { queryOf } from '../frame/config/start-address';
import { MDesign } from '../frame/dialogs/m-design';
import { Root } from '../frame/root';
import type { ChooseArea } from './choose-area/choose-area';
import type { ChooseAreaAdvanced } from './choose-area-advanced/choose-area-advanced';
import type { ChooseAreaLocals } from './choose-area/choose-area-ctrl';
import { loadChooseArea } from './choose-area-look';
import { QvDeliveryAreasService } from './delivery-areas';
import { DeliveryWithinDaysWarningDialog } from './delivery-within-days-warning-dialog';
import type { IndexedArea } from './types';
import { wait } from '../frame/wait';
import { OrderEdit } from '../orders/edit/order-edit';

/** An area to take at once, with the path of the page that needs it. */
export type GivenArea = Pick<IndexedArea, 'id' | 'name' | 'deliveryTypeId' | 'branch' | 'retailer'> & { path: string };

export interface ChooseAreaOptions extends Omit<ChooseAreaLocals, 'queryAreaName'> {
  /** Is taken at once, without a dialog. */
  area?: GivenArea;
}

/** The text to look for that a link brought. */
const LINK_TEXT = 'hubChildrenSearchText';

/** Lets the shopper choose where the order goes. */
@Injectable({ providedIn: 'root' })
export class ChooseAreaDialog {
  private readonly areas = inject(QvDeliveryAreasService);
  private readonly branchChoice = inject(BranchChoice);
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly edit = inject(OrderEdit);
  private readonly globals = inject(UIRouterGlobals);
  private readonly location = inject(Location);
  private readonly root = inject(Root);
  private readonly state = inject(StateService);
  private readonly transitions = inject(TransitionService);
  private readonly withinDays = inject(DeliveryWithinDaysWarningDialog);

  /** From the moment it is asked for until it has gone. */
  isPresent = false;

  /**
   * Settles once the dialog has gone, whichever way; fails while an order is being edited. Answers nothing when no
   * dialog opens, because one is open already or the shipment is being tracked.
   */
  show({ area, ...options }: ChooseAreaOptions = {}): Promise<void> | undefined {
    const queryAreaName = queryOf(this.location.path()).get(LINK_TEXT);
    if (queryAreaName) void this.forgetLinkText();
    if (this.edit.state !== 'none') return this.refuse();
    if (this.isPresent || this.root.bodyClass.currentPage === 'shipmentTracking') return undefined;
    this.isPresent = true;
    return this.open({ ...options, queryAreaName }, area).finally(() => (this.isPresent = false));
  }

  private async refuse(): Promise<never> {
    await this.design.alert('You in the middle of editing order. Changing store is impossible');
    throw new Error('Cannot change area when editing order');
  }

  private async open(locals: ChooseAreaLocals, area?: GivenArea): Promise<void> {
    await this.leavePayment();
    await this.config.waitForInit();
    try {
      await (area ? this.take(area) : this.ask(locals));
    } catch {
      return;
    }
    // The new area may take fewer products, or only some.
    this.cart.validateDeliveryItemsLimit().catch(() => undefined);
    this.withinDays.show().catch(() => undefined);
  }

  private ask(locals: ChooseAreaLocals): Promise<void> {
    return this.design.dialog<ChooseArea | ChooseAreaAdvanced, void>({
      load: () => loadChooseArea(this.config.advancedAreaAvailabilityEnabled),
      inputs: { locals },
      clickOutsideToClose: !!locals.allowClosing,
      escapeToClose: false,
      focusOnOpen: false,
      multiple: false,
    });
  }

  private async take({ id, name, branch, retailer, path }: GivenArea): Promise<void> {
    await this.areas.setRetailerIdCookie(retailer.id);
    this.chosen.setLocalStorageItem(AREA_KEY, id);
    await this.branchChoice.changeBranch(branch.id, id, { typedArea: name, newRetailerId: retailer.id });
    await this.state.go('app.home');
    if (path.includes('specials')) setTimeout(() => this.state.go('app.specials'), 200);
  }

  /** The result of a payment isn't covered, nor what follows from it. */
  private async leavePayment(): Promise<void> {
    // The first screen may itself wait for the area: where it leads to is enough to know.
    if (!this.globals.current.name && !this.globals.transition) await this.nextScreen('onStart');
    const isPayment = () => {
      const { name = '' } = this.globals.transition?.to() ?? this.globals.current;
      return /^app\.(externalCheckoutFinish$|user-confirmation)/.test(name);
    };
    if (!isPayment()) return;
    while (isPayment()) await this.nextScreen();
    await wait(1000);
  }

  private async forgetLinkText(): Promise<void> {
    if (!this.globals.current.name) await this.nextScreen();
    await this.state.go('.', { [LINK_TEXT]: null }, { location: 'replace' });
  }

  private nextScreen(when: 'onStart' | 'onSuccess' = 'onSuccess'): Promise<void> {
    return new Promise(resolve => {
      this.transitions[when]({}, () => resolve(), { invokeLimit: 1, priority: -30 });
    });
  }
}

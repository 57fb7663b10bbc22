import { NgTemplateOutlet } from '@angular/common';
import { Component, OnInit, inject, input } from '@angular/core';
import { ChosenArea } from '../chosen-area';
import { Config } from '../../frame/config/config';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { AreaActions } from '../choose-area/area-actions';
import { AreaList } from '../choose-area/area-list';
import { AreaNotFound } from '../choose-area/area-not-found';
import { AreaNotes } from '../choose-area/area-notes';
import { AreaSearch } from '../choose-area/area-search';
import { CHOOSE_AREA_STATES, ChooseAreaCtrl, ChooseAreaLocals } from '../choose-area/choose-area-ctrl';
import { SingleArea } from '../choose-area/single-area';
import { CHOOSE_AREA_MODE } from '../enums';
import { DeliveryButtons } from './delivery-buttons';

const SITUATIONS = {
  firstTime: 'default_first_time_popup',
  returning: 'default_returning_popup',
  noStore: 'default_no_store_popup',
  oneStore: 'default_one_store_popup',
  multipleStore: 'default_multiple_store_popup',
};

type Tab = 'pickup' | 'delivery';

/**
 * The choose-area dialog with the retailer's own texts, pictures and colours, and with tabs for delivery and pickup.
 */
@Component({
  selector: 'qv-choose-area-advanced',
  imports: [
    AreaActions,
    AreaList,
    AreaNotFound,
    AreaNotes,
    AreaSearch,
    DeliveryButtons,
    NgTemplateOutlet,
    QvDialog,
    QvIcon,
    SingleArea,
    TranslatePipe,
  ],
  providers: [ChooseAreaCtrl],
  templateUrl: './choose-area-advanced.html',
  styleUrls: ['../choose-area/sheet.scss', './choose-area-advanced.scss'],
  host: {
    '[style.--tabs-ink]': 'settings.tabsAndButtonsTextColor || (settings.tabsAndButtonsBgColor ? "#fff" : null)',
    '[style.--tabs-ground]': 'settings.tabsAndButtonsBgColor || null',
  },
})
export class ChooseAreaAdvanced implements OnInit {
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  protected readonly ctrl = inject(ChooseAreaCtrl);
  protected readonly settings = this.config.advancedAreaAvailabilitySettings[this.config.language.id]!;
  private readonly scenario = this.chosen.isChosenArea ? 'returning' : 'firstTime';
  protected readonly states = CHOOSE_AREA_STATES;
  protected readonly tabs = ['pickup', 'delivery'] as const;
  protected currentTab: Tab = 'delivery';
  protected isProposing = false;
  readonly locals = input.required<ChooseAreaLocals>();

  async ngOnInit(): Promise<void> {
    const locals = this.locals();
    const isSearch = !!(locals.queryAreaName || locals.areaName);
    const openPickup = !isSearch && (locals.openPickup || !!this.settings.firstDefaultTab);
    // This dialog can't list the areas of all retailers. The shopper searches for a place instead.
    const started = this.ctrl.openFirstView({ ...locals, openPickup, doNotAllowChooseRetailers: true });
    if (openPickup) this.currentTab = 'pickup';
    await started;
    if (!this.hasPickup) this.currentTab = 'delivery';
  }

  protected get hasPickup(): boolean {
    return this.ctrl.pickupAreas.length > 0;
  }

  protected get heading(): string {
    const { result } = this.ctrl;
    if (result) return translate(this.settings.resultsPopupTitle[result]) || this.situationText('title');
    return this.settings.popupTitle[this.scenario] || this.situationText('title');
  }

  protected get subTitle(): string {
    const { result } = this.ctrl;
    if (result) return translate(this.settings.resultsPopupSubTitle[result]) || this.situationText('sub_title');
    return this.settings.popupSubTitle[this.scenario] || this.situationText('sub_title');
  }

  protected get tabTitle(): string {
    return this.currentTab === 'pickup'
      ? translate(this.settings.popupSecondSubTitle[this.scenario]) || this.situationText('sub_title_pickup')
      : translate(this.settings.deliverySubTitle[this.scenario]) || this.situationText('sub_title_delivery');
  }

  protected get picture(): string | undefined {
    const { result } = this.ctrl;
    return result ? this.settings.resultsImage[result] : this.settings.deliveryImage[this.scenario];
  }

  protected get placeholder(): string {
    const { chooseAreaText, chooseAreaMode, isZipCodeArea } = this.ctrl;
    if (chooseAreaText?.placeholder) return translate(chooseAreaText.placeholder);
    if (chooseAreaMode === CHOOSE_AREA_MODE.TYPE_GOOGLE_ADDRESS) return translate('delivery_input_address_placeholder');
    return translate(isZipCodeArea ? 'delivery_input_zip_code_placeholder' : 'Please enter a city');
  }

  protected tabName(tab: Tab): string {
    const { pickupTabName, deliveryTabName } = this.settings;
    return tab === 'pickup' ? pickupTabName || translate('Pickup') : deliveryTabName || translate('Delivery');
  }

  protected selectTab(tab: Tab): void {
    this.currentTab = tab;
    if (tab === 'pickup') this.ctrl.showPickupAreas();
    else this.ctrl.showTypeAreaState();
  }

  protected readonly goToFilterAreas = (): void => {
    this.ctrl.result = undefined;
    this.selectTab(this.currentTab);
  };

  private situationText(part: string): string {
    return translate(`${SITUATIONS[this.ctrl.result ?? this.scenario]}_${part}`);
  }
}

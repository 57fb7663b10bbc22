import { Component, OnInit, inject, input } from '@angular/core';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { CHOOSE_AREA_MODE } from '../enums';
import { AreaActions } from './area-actions';
import { AreaList } from './area-list';
import { AreaNotFound } from './area-not-found';
import { AreaSearch } from './area-search';
import { CHOOSE_AREA_STATES, ChooseAreaCtrl, ChooseAreaLocals } from './choose-area-ctrl';
import { SingleArea } from './single-area';

/** The choose-area dialog. It asks for a place, and lists the areas that serve it. */
@Component({
  selector: 'qv-choose-area',
  imports: [AreaActions, AreaList, AreaNotFound, AreaSearch, QvDialog, QvIcon, SingleArea, TranslatePipe],
  providers: [ChooseAreaCtrl],
  templateUrl: './choose-area.html',
  styleUrls: ['./sheet.scss', './choose-area.scss'],
})
export class ChooseArea implements OnInit {
  protected readonly ctrl = inject(ChooseAreaCtrl);
  protected readonly states = CHOOSE_AREA_STATES;
  protected isProposing = false;
  readonly locals = input.required<ChooseAreaLocals>();

  ngOnInit(): void {
    void this.ctrl.openFirstView(this.locals());
  }

  protected get heading(): string {
    const { visibleState, isPickupButton, isOnlyPickupAreas, foundAreas } = this.ctrl;
    if (visibleState === CHOOSE_AREA_STATES.AREA_NOT_FOUND) return translate('Apologies') + '...';
    if (visibleState !== CHOOSE_AREA_STATES.CHOOSE_AREA || this.listsRetailers) return this.searchHeading;
    if (isOnlyPickupAreas) return translate('Pickup service only');
    if (!isPickupButton) return translate('Yes', '!');
    return foundAreas.length === 1 ? translate('See you soon', '!') : translate('Pickup');
  }

  protected get subTitle(): string {
    const { isPickupButton, isOnlyPickupAreas, foundAreas, chooseAreaText, searchedText } = this.ctrl;
    if (this.listsRetailers) return translate(chooseAreaText?.explanation);
    // Shows which place was found, because "Enter" may have replaced the typed text by a similar suggestion.
    if (!isPickupButton && !isOnlyPickupAreas) return `${translate('We serve your area', ':')} ${searchedText}`;
    return translate(
      foundAreas.length === 1 ? 'The order will wait for you at the store' : 'Choose the pickup location',
    );
  }

  protected get explanation(): string {
    return (
      translate(this.ctrl.chooseAreaText?.explanation) ||
      translate("Let's make sure we're available in your area").concat('.')
    );
  }

  protected get placeholder(): string {
    const { chooseAreaText, chooseAreaMode, isZipCodeArea } = this.ctrl;
    if (chooseAreaText?.placeholder) return translate(chooseAreaText.placeholder);
    if (chooseAreaMode === CHOOSE_AREA_MODE.TYPE_GOOGLE_ADDRESS) return translate('Type your address');
    return translate(isZipCodeArea ? 'Type in zip code' : 'Type in city');
  }

  protected readonly back = () => this.ctrl.showTypeAreaState();

  /**
   * Whether the dialog lists the areas of all retailers at once. The shopper then doesn't search, so there is no
   * previous view.
   */
  protected get listsRetailers(): boolean {
    return this.ctrl.chooseAreaMode === CHOOSE_AREA_MODE.CHOOSE_RETAILER;
  }

  private get searchHeading(): string {
    const { isChangeArea, isZipCodeArea, chooseAreaText } = this.ctrl;
    if (isChangeArea) return translate(isZipCodeArea ? 'Change zip code' : 'Change area');
    return translate(chooseAreaText?.title || 'Welcome');
  }
}

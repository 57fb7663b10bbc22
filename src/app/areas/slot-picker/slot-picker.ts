import { Component, TemplateRef, inject, input, model, output } from '@angular/core';
import { Config } from '../../frame/config/config';
import { LeadOption, QvVerticalSliderPicker } from '../../frame/widgets/vertical-slider-picker/vertical-slider-picker';
import { DeliveryDayPickerOption } from '../delivery-day-picker-option';
import { DeliveryMode } from '../delivery-mode';
import {
  DeliveryTimePickerOption,
  TimeOptionContext,
} from '../delivery-time-picker-option/delivery-time-picker-option';
import { PickerNoDeliveryTimes } from '../picker-no-delivery-times';
import { isSpecialShown } from '../slots';
import type { SlotDay, SlotSpecial, TimeSlot } from '../types';

/** Lets the shopper choose a day and one of its time slots. */
@Component({
  selector: 'slot-picker',
  imports: [DeliveryDayPickerOption, DeliveryTimePickerOption, PickerNoDeliveryTimes, QvVerticalSliderPicker],
  template: `
    <qv-vertical-slider-picker
      days
      scrollToActiveOption
      dropdownOptionsName="times"
      [options]="days()"
      [leadOption]="lead()"
      [qvModel]="day()"
      (qvModelChange)="day.set($event)"
      [qvDropdownModel]="slot()"
      (qvDropdownModelChange)="slot.set($event)"
      [visibleOptions]="visibleOptions()"
      [optionWidth]="19"
      [optionTemplate]="oneDay"
      [dropdownTemplate]="oneSlot"
      [dropdownTitleTemplate]="titleTemplate()"
      [emptyDropdownTemplate]="noSlots"
      (disabledOption)="disabledOption.emit($event)"
      (qvOnLastOption)="lastDay.emit()"
    />
    <ng-template #oneDay let-option><delivery-day-picker-option [option]="option" /></ng-template>
    <ng-template #oneSlot let-option>
      <delivery-time-picker-option
        [slot]="option"
        [global]="{ isDelivery: isDelivery(), branchArea: area(), isSpecialShown }"
        [mobileExpressDelivery]="mode.setting"
      />
    </ng-template>
    <ng-template #noSlots><qv-picker-no-delivery-times [isDelivery]="isDelivery()" /></ng-template>
  `,
  styles: `
    :host {
      display: block;
      overflow: hidden;
      padding-block-start: var(--s2);
    }
  `,
})
export class SlotPicker {
  private readonly config = inject(Config);
  protected readonly mode = inject(DeliveryMode);
  readonly days = input.required<readonly SlotDay[]>();
  readonly day = model<SlotDay>();
  readonly slot = model<TimeSlot | null>();
  /** Whose slots they are. */
  readonly area = input<TimeOptionContext['branchArea']>();
  readonly isDelivery = input.required<boolean>();
  readonly visibleOptions = input(4);
  /** A slot that is offered before the days. */
  readonly lead = input<LeadOption<SlotDay, TimeSlot>>();
  /** Stands above the slots of the day. */
  readonly titleTemplate = input<TemplateRef<{ pickerCtrl: QvVerticalSliderPicker<SlotDay, TimeSlot> }>>();
  /** A slot was tapped that can't be had. */
  readonly disabledOption = output<TimeSlot>();
  /** The last day has been reached: there may be more. */
  readonly lastDay = output();

  protected readonly isSpecialShown = (special: SlotSpecial): boolean => isSpecialShown(this.config, special);
}

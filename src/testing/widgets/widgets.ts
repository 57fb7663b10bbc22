import { JsonPipe } from '@angular/common';
import { Component } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { GoogleMaps } from '../../app/areas/maps/google-maps/google-maps';
import type { ExpressOffer } from '../../app/areas/express-delivery';
import { QvAutocompleteAddressAndMap } from '../../app/areas/qv-autocomplete-address-and-map/qv-autocomplete-address-and-map';
import { SlotPicker } from '../../app/areas/slot-picker/slot-picker';
import type { SlotDay, TimeSlot } from '../../app/areas/types';
import { AutocompleteOption, QvAutocomplete } from '../../app/frame/widgets/autocomplete/autocomplete';
import { QvAutocompleteInput } from '../../app/frame/widgets/autocomplete/autocomplete-input';
import { ConfirmPassword } from '../../app/frame/widgets/confirm-password';
import { QvFocusManagement } from '../../app/frame/widgets/focus-management';
import { QvItemsGrid } from '../../app/frame/widgets/items-grid';
import { NearScreen } from '../../app/frame/widgets/near-screen';
import { PasswordEye } from '../../app/frame/widgets/password-eye';
import { RowActionsSwipe } from '../../app/frame/widgets/row-actions-swipe/row-actions-swipe';
import { QvSeparateInputValue } from '../../app/frame/widgets/separate-input-value';
import { QvTooltip } from '../../app/frame/widgets/tooltip';
import { QvVerticalValueSlider } from '../../app/frame/widgets/vertical-value-slider';
import { QvVirtualRepeat } from '../../app/frame/widgets/virtual-repeat';

import { Look } from './look';

/** Shows generic widgets on one page, for the browser tests. */
@Component({
  selector: 'test-widgets',
  imports: [
    ConfirmPassword,
    FormsModule,
    GoogleMaps,
    JsonPipe,
    Look,
    NearScreen,
    PasswordEye,
    QvAutocomplete,
    QvAutocompleteAddressAndMap,
    QvAutocompleteInput,
    QvFocusManagement,
    QvItemsGrid,
    QvSeparateInputValue,
    QvTooltip,
    QvVerticalValueSlider,
    QvVirtualRepeat,
    RowActionsSwipe,
    SlotPicker,
  ],
  templateUrl: './widgets.html',
  styleUrl: './widgets.scss',
})
export class Widgets {
  protected readonly log: string[] = [];

  protected readonly cities = ['Haifa', 'Tel Aviv', 'Tel Mond', 'Tiberias', 'A.B (C)', '<b>Bold</b>'];
  protected city = '';
  protected chosen?: AutocompleteOption<string> | null;
  protected getCities = () => this.cities.filter(each => each.toLowerCase().includes(this.city.toLowerCase()));

  protected address = '';
  protected getAddresses = () => ['Herzl St 5', 'Herzl St 7'].filter(each => each.startsWith(this.address));

  /**
   * Nine days, beginning with a Sunday. The first day has no slots left. On the other days, the first slot is disabled.
   */
  protected readonly days = Array.from({ length: 9 }, (_, day): SlotDay => {
    const date = `2026-03-0${day + 1}T`;
    const times = ['08', '10', '12'].map(
      (hour, at) =>
        ({
          id: 10 * day + at,
          type: 1,
          from: `${date}${hour}:00Z`,
          to: `${date}${hour}:59Z`,
          disabled: !at,
        }) as TimeSlot,
    );
    return { date: `${date}00:00Z`, day: day % 7, isToday: !day, times: day ? times : [] };
  });
  protected day?: SlotDay;
  protected slot?: TimeSlot | null;

  /** An offer of express delivery, in the first free slot of the third day. */
  protected readonly express: ExpressOffer = {
    day: { ...this.days[2], times: [this.days[2].times[1]] },
    slot: this.days[2].times[1],
    text: 'Express',
    isWanted: false,
    choose: async () => true,
    leave: () => undefined,
  };
  protected withExpress = new URLSearchParams(location.search).has('express');

  protected readonly mapOptions = { center: { lat: 32, lng: 35 }, zoom: 12, drawing: { polygons: {} } };
  protected readonly map = { polygons: [] };

  protected quantity = 3;
  protected code = '12';
  protected password = 'secret';
  protected repeated = 'secret';

  protected readonly products = Array.from({ length: 1000 }, (_, i) => `Product ${i + 1}`);
  protected readonly groups = Array.from({ length: Math.ceil(1000 / 6) }, (_, i) => 6 * i);
  protected added = 0;

  protected limitQuantity(): void {
    this.quantity = Math.min(this.quantity, 50);
  }
}

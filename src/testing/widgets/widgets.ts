import { JsonPipe } from '@angular/common';
import { Component } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { GoogleMaps } from '../../app/areas/maps/google-maps/google-maps';
import { QvAutocompleteAddressAndMap } from '../../app/areas/qv-autocomplete-address-and-map/qv-autocomplete-address-and-map';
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
import {
  LeadOption,
  QvVerticalSliderPicker,
} from '../../app/frame/widgets/vertical-slider-picker/vertical-slider-picker';
import { QvVerticalValueSlider } from '../../app/frame/widgets/vertical-value-slider';
import { QvVirtualRepeat } from '../../app/frame/widgets/virtual-repeat';

import { Look } from './look';

interface Time {
  hours: string;
  disabled?: boolean;
}

interface Day {
  name: string;
  times: Time[];
}

/** Every generic widget on one page, for the browser tests. */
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
    QvVerticalSliderPicker,
    QvVerticalValueSlider,
    QvVirtualRepeat,
    RowActionsSwipe,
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

  protected readonly days = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun 2', 'Mon 2'].map((name, i) => ({
    name,
    times: i
      ? [{ hours: '08:00 - 10:00', disabled: true }, { hours: '10:00 - 12:00' }, { hours: '12:00 - 14:00' }]
      : [],
  }));
  protected day?: Day;
  protected time?: Time | null;

  /** Brings the third day's first free time at once. */
  protected readonly express: LeadOption<Day, Time> = {
    option: { ...this.days[2], times: [this.days[2].times[1]] },
    own: this.days[2].times[1],
    text: 'Express',
    icon: 'qv-icon-express-delivery',
    choose: async () => true,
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

  protected limit(): void {
    this.quantity = Math.min(this.quantity, 50);
  }
}

import { Component, OnDestroy, OnInit, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { AddressService } from '../../areas/address-service';
import { toMapAddress } from '../../areas/address-parts';
import { PinOnMap } from '../../areas/pin-on-map/pin-on-map';
import { writePinned } from '../../areas/pinned-address';
import type { MapAddress } from '../../areas/types';
import { Config } from '../../frame/config/config';
import { Events } from '../../frame/events';
import { TranslatePipe } from '../../frame/filters/translate';
import { CheckoutSteps } from '../process/steps';
import { STEPS } from '../step-order';

declare module '../../frame/events' {
  interface AppEvents {
    /** A map is opening over the cart screen. */
    'cart.hideCartPage': void;
    /** The phone app's map is open from this event until `nativeMap.closing`. */
    'nativeMap.opening': void;
    'nativeMap.closing': void;
  }
}

/**
 * The map of the phone app, on which the shopper pins an address. Then the previous screen opens again, and gets the
 * address as a parameter of its URL.
 */
@Component({
  selector: 'checkout-map',
  imports: [PinOnMap, TranslatePipe],
  template: `
    <h1>{{ 'gg_map_dialog_title' | translate }}</h1>
    <pin-on-map
      [defaultLocation]="state.params['defaultLocation']"
      [fallback]="{ lat: 0, lng: 0 }"
      (placed)="addressDetails = $event"
    />
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      min-height: 70dvh;
    }
    pin-on-map {
      flex: 1;
    }
  `,
})
export class CheckoutMapCtrl implements OnInit, OnDestroy {
  private readonly addresses = inject(AddressService);
  private readonly config = inject(Config);
  private readonly events = inject(Events);
  private readonly steps = inject(CheckoutSteps);
  protected readonly state = inject(StateService);
  /** The address under the pin, which will replace the typed one. Undefined until an address is found. */
  protected addressDetails?: MapAddress;

  ngOnInit(): void {
    this.steps.registerStepAndShowTerms({
      nextView: () => this.handleCloseDialog(),
      previousView: () => this.steps.goTo(this.state.params['from'] ?? STEPS.ADDRESS),
      nextButtonDisabled: () => !this.addressDetails,
    });
    this.events.emit('cart.hideCartPage');
    this.events.emit('nativeMap.opening');
  }

  ngOnDestroy(): void {
    this.events.emit('nativeMap.closing');
  }

  private async handleCloseDialog(): Promise<void> {
    const address = this.addressDetails!;
    if (globalThis.nativeShell?.platform === 'ios') {
      const query = { lat: address.lat, lng: address.lng, languageId: this.config.language.id };
      const [result] = (await this.addresses.geocodeByGgMapApi(query)).results;
      if (result) {
        const { text1, city, hasHouseNumberAndRoute } = toMapAddress(result);
        Object.assign(address, { text1, city, hasHouseNumberAndRoute });
      }
    }
    this.state.go(this.state.params['from'], { addressDetails: writePinned(address) });
  }
}

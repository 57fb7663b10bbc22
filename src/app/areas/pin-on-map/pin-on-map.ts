import {
  AfterViewInit,
  Component,
  DestroyRef,
  ElementRef,
  OnDestroy,
  inject,
  input,
  output,
  viewChild,
} from '@angular/core';
import { FormsModule } from '@angular/forms';
import { Config } from '../../frame/config/config';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { quietly } from '../../frame/quietly';
import { AutocompleteChoice, QvAutocomplete } from '../../frame/widgets/autocomplete/autocomplete';
import { QvAutocompleteInput } from '../../frame/widgets/autocomplete/autocomplete-input';
import { toMapAddress } from '../address-parts';
import { LocationService } from '../location-service';
import { GMap, PinMap } from '../maps/g-map';
import type { GeocoderResult, LatLng, MapAddress } from '../types';

/** A map on which the shopper puts a pin on an address, or searches for it. */
@Component({
  selector: 'pin-on-map',
  imports: [FormsModule, QvAutocomplete, QvAutocompleteInput, QvIcon, TranslatePipe],
  templateUrl: './pin-on-map.html',
  styleUrl: './pin-on-map.scss',
})
export class PinOnMap implements AfterViewInit, OnDestroy {
  private readonly config = inject(Config);
  private readonly destroyRef = inject(DestroyRef);
  private readonly gMap = inject(GMap);
  private readonly locations = inject(LocationService);
  private readonly map = viewChild<ElementRef<HTMLElement>>('map');
  private readonly search = viewChild<ElementRef<HTMLInputElement>>('search');
  /** The city or zip code typed so far: where to start when the device doesn't tell its position. */
  readonly defaultLocation = input<string>();
  /** Where to start when no position is known at all. */
  readonly fallback = input<LatLng>();
  /** The address under the pin; nothing once there can't be one. */
  readonly placed = output<MapAddress | undefined>();
  /** No position is known, nor a fallback. */
  readonly lost = output();

  protected readonly isNative = !!globalThis.nativeShell;
  protected pinMap?: PinMap;
  protected formattedAddress = '';
  protected mapErrorMessage = '';
  protected searchValue = '';
  private moves = 0;

  async ngAfterViewInit(): Promise<void> {
    try {
      const position = (await this.locations.getStartLocation(this.defaultLocation())) ?? this.fallback();
      if (this.destroyRef.destroyed) return;
      if (!position) return this.lost.emit();
      void this.locate(position);
      this.pinMap = await this.gMap.initMap(this.map()!.nativeElement, {
        position,
        zoom: this.isNative ? 17 : 18,
        moved: to => void this.locate(to),
        found: place => this.place(place),
      });
      if (this.destroyRef.destroyed) return this.pinMap.close();
      this.pinMap.searchWith?.(this.search()!.nativeElement);
      this.pinMap.setPopup(this.formattedAddress);
    } catch (error) {
      if (this.destroyRef.destroyed) return;
      this.mapErrorMessage = (error as Error).message;
      this.placed.emit(undefined);
    }
  }

  ngOnDestroy(): void {
    this.pinMap?.close();
  }

  protected readonly getOptions = async (): Promise<GeocoderResult[]> =>
    this.searchValue ? this.gMap.geocoding(this.searchValue, this.config.language.id).catch(() => []) : [];

  protected readonly addressOf = (result: GeocoderResult) => result.formatted_address;

  protected choose(choice?: AutocompleteChoice<GeocoderResult, unknown>): void {
    if (!choice || !('geometry' in choice.option)) return;
    this.pinMap?.moveTo(choice.option.geometry.location);
    // Closes the keyboard, which hides half the map.
    setTimeout(() => (document.activeElement as HTMLElement | null)?.blur(), 200);
  }

  /** Finds the address under the pin. In the middle of nowhere it stays what it was. */
  private async locate(location: LatLng): Promise<void> {
    const move = ++this.moves;
    const result = await quietly(this.gMap.reverseGeocode({ location }));
    // The pin may stand elsewhere by now.
    if (result && move === this.moves) this.place(result);
  }

  private place(result: GeocoderResult): void {
    if (this.destroyRef.destroyed) return;
    this.moves++;
    this.formattedAddress = result.formatted_address;
    this.pinMap?.setPopup(this.formattedAddress);
    this.placed.emit(toMapAddress(result));
  }
}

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

/** A map on which the shopper marks an address with a pin, or searches for it. */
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
  /** The typed city or zip code. The map starts there if the shopper denies access to their position. */
  readonly defaultLocation = input<string>();
  /** The map starts here if no other position is known. */
  readonly fallback = input<LatLng>();
  /** Emits the address under the pin, or undefined if the map can't be shown. */
  readonly placed = output<MapAddress | undefined>();
  /** Emitted if no position is known at which the map could start. */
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
      void this.lookUpAddress(position);
      this.pinMap = await this.gMap.initMap(this.map()!.nativeElement, {
        position,
        zoom: this.isNative ? 17 : 18,
        moved: to => void this.lookUpAddress(to),
        found: place => this.showAndEmit(place),
      });
      if (this.destroyRef.destroyed) return this.pinMap.close();
      this.pinMap.searchWith?.(this.search()!.nativeElement);
      this.pinMap.setPopup(this.formattedAddress);
    } catch (error) {
      if (this.destroyRef.destroyed) return;
      this.mapErrorMessage = (error as Error).message;
      // Ignore an address that is still being looked up, because the shopper wouldn't see it.
      this.moves++;
      this.placed.emit(undefined);
    }
  }

  ngOnDestroy(): void {
    this.pinMap?.close();
  }

  protected readonly getOptions = async (): Promise<GeocoderResult[]> =>
    this.searchValue ? this.gMap.geocoding(this.searchValue, this.config.language.id).catch(() => []) : [];

  protected readonly addressOf = (result: GeocoderResult) => result.formatted_address;

  protected moveToChoice(choice?: AutocompleteChoice<GeocoderResult, unknown>): void {
    if (!choice || !('geometry' in choice.option)) return;
    this.pinMap?.moveTo(choice.option.geometry.location);
    // Closes the keyboard, which hides half the map.
    setTimeout(() => (document.activeElement as HTMLElement | null)?.blur(), 200);
  }

  /** Looks up the address under the pin. If there is none, the previous address stays. */
  private async lookUpAddress(location: LatLng): Promise<void> {
    const move = ++this.moves;
    const result = await quietly(this.gMap.reverseGeocode({ location }));
    // The shopper may have moved the pin during the request.
    if (result && move === this.moves) this.showAndEmit(result);
  }

  private showAndEmit(result: GeocoderResult): void {
    if (this.destroyRef.destroyed) return;
    this.moves++;
    this.formattedAddress = result.formatted_address;
    this.pinMap?.setPopup(this.formattedAddress);
    this.placed.emit(toMapAddress(result));
  }
}

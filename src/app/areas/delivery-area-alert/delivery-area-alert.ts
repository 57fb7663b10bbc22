import { Component, inject } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { User } from '../../account/user';
import type { Area } from '../../frame/config/types';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';
import { quietly } from '../../frame/quietly';
import { QvAutocomplete } from '../../frame/widgets/autocomplete/autocomplete';
import { QvAutocompleteInput } from '../../frame/widgets/autocomplete/autocomplete-input';
import { LoadFailed } from '../../frame/widgets/load-failed';
import { ChooseAreaDialog } from '../choose-area-dialog';
import { simplify } from '../area-text';
import { DELIVERY_TYPES } from '../enums';

/**
 * Whether the choose-area dialog can find areas of this type. For any other area, it would say that the retailer
 * doesn't deliver there. It also says so for areas of closed branches, which are listed here nevertheless.
 */
const isChoosable = ({ deliveryTypeId }: Area) =>
  deliveryTypeId === DELIVERY_TYPES.DELIVERY || deliveryTypeId === DELIVERY_TYPES.PICKUP;

/**
 * A dialog that tells whether the retailer serves an area. It doesn't set the area, but opens the choose-area dialog
 * for that.
 */
@Component({
  selector: 'qv-delivery-area-alert',
  imports: [FormsModule, QvAutocomplete, QvAutocompleteInput, QvDialog, LoadFailed, TranslatePipe],
  template: `
    <qv-dialog class="in-steps" [heading]="'Choose your delivery area' | translate">
      @if (hasFailed) {
        <load-failed (retry)="load()" />
      } @else {
        <div>
          <input
            name="area"
            [attr.cdkFocusInitial]="hasMouse || null"
            [attr.aria-label]="'Type in city' | translate"
            [placeholder]="'Type in city' | translate"
            [(ngModel)]="searchText"
            [qvAutocomplete]="list"
          />
          <qv-autocomplete
            #list
            qvShowOnFocus
            mobile
            [threshold]="0"
            [(qvModel)]="searchText"
            [(qvOptionModel)]="selectedArea"
            [qvGetOptions]="querySearch"
            [qvValue]="nameOf"
            [qvIdentifier]="idOf"
          />
        </div>
        <p role="status">
          @if (selectedArea) {
            {{ 'We serve your area' | translate: ':' }} {{ selectedArea.name }}
          } @else if (isUnknown) {
            {{ 'No results found' | translate }}
          }
        </p>
      }
      @if (selectedArea) {
        <button type="button" class="button" actions (click)="openChooseArea(selectedArea)">
          {{ 'Choose' | translate }}
        </button>
      }
    </qv-dialog>
  `,
  styles: `
    /* On a phone, this height keeps the input in its place while the list of suggestions changes. */
    qv-dialog {
      @media (width < 600px) {
        min-height: calc(100dvh - 40px);
      }
    }

    /* Puts the list into the normal flow, because the dialog would cut off a floating list. */
    qv-autocomplete {
      display: block;
      position: static;
    }

    p {
      min-height: 3em;
      padding-block-start: var(--s3);
    }
  `,
})
export class DeliveryAreaAlert {
  private readonly chooseArea = inject(ChooseAreaDialog);
  private readonly dialog = inject(OpenDialog);
  private readonly user = inject(User);
  private areas!: Promise<Area[]>;
  /**
   * Whether to focus the input at once, which opens the list of areas. On a touch screen, a keyboard would cover the
   * list.
   */
  protected readonly hasMouse = matchMedia('(hover: hover)').matches;
  protected hasFailed = false;
  searchText = '';
  protected selectedArea: Area | null = null;
  /** Whether the last search has found no area. */
  protected isUnknown = false;

  constructor() {
    this.load();
  }

  protected load(): void {
    this.hasFailed = false;
    this.areas = this.user
      .getRetailerData()
      .then(({ branches }) => branches.flatMap(({ areas = [] }) => areas).filter(isChoosable));
    this.areas.catch(() => (this.hasFailed = true));
  }

  readonly querySearch = async (): Promise<Area[]> => {
    const areas = await this.areas;
    const text = simplify(this.searchText.trim());
    const isMeant = ({ name }: { name?: string }) => !!name && simplify(name).startsWith(text);
    // Search the other names of each area, too, such as its towns, because shoppers may not know the name of the area.
    const found = areas.flatMap(area => {
      const named = [area, ...(area.names ?? [])].find(isMeant);
      return named ? { ...area, name: named.name } : [];
    });
    this.isUnknown = !found.length;
    return found;
  };

  protected openChooseArea({ name, deliveryTypeId }: Area): void {
    this.dialog.hide();
    const isPickup = deliveryTypeId === DELIVERY_TYPES.PICKUP;
    quietly(this.chooseArea.show({ allowClosing: true, areaName: isPickup ? null : name, openPickup: isPickup }));
  }

  protected readonly nameOf = ({ name = '' }: Area) => name;
  protected readonly idOf = ({ id }: Area) => id;
}

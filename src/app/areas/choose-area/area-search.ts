import { Component, ElementRef, afterNextRender, inject, input, output } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { QvAutocomplete } from '../../frame/widgets/autocomplete/autocomplete';
import { QvAutocompleteInput } from '../../frame/widgets/autocomplete/autocomplete-input';
import { ChooseAreaCtrl } from './choose-area-ctrl';

/** The form in which the shopper types an area or an address. Its submit button is in `AreaActions`. */
@Component({
  selector: 'qv-area-search',
  imports: [FormsModule, QvAutocomplete, QvAutocompleteInput, QvIcon, TranslatePipe],
  template: `
    <form id="area-search" (ngSubmit)="ctrl.searchTypedArea(true)">
      <qv-icon name="qv-icons-location" />
      <input
        id="area"
        name="area"
        aria-required="true"
        enterkeyhint="search"
        aria-describedby="area-problem"
        [attr.aria-label]="placeholder()"
        [attr.aria-invalid]="ctrl.wrongAddressError"
        [placeholder]="placeholder()"
        [(ngModel)]="ctrl.area"
        (ngModelChange)="ctrl.resetErrors()"
        (focus)="ctrl.isTyping = true"
        [qvAutocomplete]="list"
      />
      @if (ctrl.addressChoices) {
        <p class="hint">{{ 'Did you mean?' | translate }}</p>
      }
      <qv-autocomplete
        #list
        mobile
        [(qvModel)]="ctrl.area"
        [qvGetOptions]="ctrl.autoCompleteAreas"
        [qvAriaLabel]="placeholder()"
        [hideIfEmpty]="!ctrl.addressChoices"
        (qvChoose)="ctrl.searchTypedArea(true)"
        (show)="proposing.emit(true)"
        (hide)="proposing.emit(false)"
      />
    </form>
    <div id="area-problem" role="alert">
      @if (ctrl.wrongAddressError) {
        <p class="problem">{{ 'Please type a valid address' | translate }}</p>
      }
    </div>
  `,
  styleUrl: './area-search.scss',
})
export class AreaSearch {
  protected readonly ctrl = inject(ChooseAreaCtrl);
  readonly placeholder = input('');
  /** Emits whether the list of suggestions is open. */
  readonly proposing = output<boolean>();

  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // On a touch screen, the focus would open a keyboard that covers half the dialog.
    const hasMouse = matchMedia('(hover: hover)').matches;
    afterNextRender(() => hasMouse && element.querySelector('input')!.focus());
  }
}

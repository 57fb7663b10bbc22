import { Component, computed, input } from '@angular/core';
import { ControlContainer, FormsModule, NgForm } from '@angular/forms';
import { isBirthDate, pleaseEnter } from '../../../account/field-checks';
import { TranslatePipe } from '../../../frame/filters/translate';
import { Check, Checked, ProblemOf } from '../../../frame/widgets/checked';
import { TypedAs } from '../../../frame/widgets/typed-as';

/** A field in the form of a loyalty club. */
export interface LoyaltyField {
  /** The name under which the value is sent to the back end. */
  key: string;
  /** The untranslated label. */
  name: string;
  /** The input's `type` attribute. */
  type?: string;
  required?: boolean;
  maxLength?: number;
  /** The values from which the shopper can choose. */
  options?: (string | number)[];
}

export type LoyaltyValues = Record<string, string | number | boolean | undefined>;

/** The `autocomplete` attributes by the fields' keys, so that browsers can fill in the shopper's data. */
const AUTOCOMPLETE: Partial<Record<string, string>> = {
  Email: 'email',
  FirstName: 'given-name',
  LastName: 'family-name',
  City: 'address-level2',
  BirthDate: 'bday',
  Gender: 'sex',
};

/** Returns the check of a field. In a number field, the value may be the number 0, which isn't empty. */
const checkOf =
  ({ key, name, required }: LoyaltyField): Check =>
  value => {
    if (required && value === '') return pleaseEnter(name);
    return key === 'BirthDate' ? isBirthDate(value) : undefined;
  };

/** The fields of a loyalty club. They become part of the form that contains this component. */
@Component({
  selector: 'club-fields',
  imports: [Checked, FormsModule, ProblemOf, TranslatePipe, TypedAs],
  viewProviders: [{ provide: ControlContainer, useExisting: NgForm }],
  template: `
    @for (field of fields(); track field.key) {
      @if (field.type === 'checkbox') {
        <label class="check">
          <input type="checkbox" [name]="field.name" [required]="!!field.required" [(ngModel)]="values()[field.key]" />
          {{ checkboxLabel() || field.name | translate }}
        </label>
      } @else {
        @let id = 'club-' + field.key;
        <div class="field">
          <label [for]="id">{{ field.name | translate }}</label>
          @if (field.type || !field.options?.length) {
            <input
              #typed="checked"
              enterkeyhint="next"
              [id]="id"
              [type]="field.type ?? 'text'"
              [name]="field.name"
              [autocomplete]="autocomplete[field.key] ?? 'off'"
              [maxlength]="(field.type !== 'tel' && field.maxLength) || null"
              [typedAs]="field.type === 'tel' ? 'phone' : 'text'"
              [check]="checks().get(field)!"
              [(ngModel)]="values()[field.key]"
            />
            <small [problemOf]="typed"></small>
          }
          @if (field.options?.length) {
            <select
              [id]="field.type ? id + '-options' : id"
              [name]="field.name + ' options'"
              [attr.aria-label]="field.name | translate"
              [required]="!!field.required"
              [(ngModel)]="values()[field.key]"
            >
              @for (option of field.options; track option) {
                <option [ngValue]="option">{{ '' + option | translate }}</option>
              }
            </select>
          }
        </div>
      }
    }
  `,
  styles: `
    :host {
      display: grid;
      gap: var(--s4);
    }

    input + select {
      margin-block-start: var(--s2);
    }
  `,
})
export class ClubFields {
  readonly fields = input.required<LoyaltyField[]>();
  /** The fields' values by key. The shopper's input is written into this object. */
  readonly values = input.required<LoyaltyValues>();
  /** The label of all checkboxes. If it is missing, each one shows the name of its field. */
  readonly checkboxLabel = input<string>();
  protected readonly autocomplete = AUTOCOMPLETE;
  protected readonly checks = computed(() => new Map(this.fields().map(field => [field, checkOf(field)])));
}

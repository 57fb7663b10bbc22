import { Component, inject, input } from '@angular/core';
import { Config } from '../../../frame/config/config';
import { TranslatePipe } from '../../../frame/filters/translate';
import type { Special } from '../../../product/special';
import {
  specialAudience,
  specialEndDate,
  specialLegalTexts,
  specialLimit,
  specialName,
  specialTag,
} from '../../../product/special-texts';

/** The full text of a special: who it is for, what it offers, when it ends, and how often it can be used. */
@Component({
  selector: 'qv-special-text',
  imports: [TranslatePipe],
  template: `
    @let special = this.special();
    @if (audience(special); as audience) {
      <small class="audience">{{ audience }}</small>
    }
    @let hasOwnTag = tag(special) !== name(special);
    @if (hasOwnTag || isNameShown()) {
      <b>{{ tag(special) }}</b>
    }
    @if (hasOwnTag && isNameShown()) {
      <p>{{ name(special) }}</p>
    }
    <small>
      @if (special.endDate && (config.retailer?.showSpecialsValidity || isEndShown())) {
        {{ 'special_exp_new' | translate }} {{ end(special) }}
        @if (limit(special)) {
          |
        }
      }
      {{ limit(special) }}
    </small>
    @for (text of legalTexts(special); track text) {
      <small>{{ text }}</small>
    }
  `,
  styles: `
    :host {
      display: grid;
      gap: 2px;
      justify-items: start;
    }

    b {
      color: var(--sale);
      font-size: var(--size-l);
      line-height: 1.25;
      unicode-bidi: plaintext;
    }

    p {
      font-size: var(--size-s);
    }

    small {
      color: var(--text-soft);
      font-size: var(--size-xs);
    }

    .audience {
      padding-inline: var(--s2);
      border-radius: var(--round);
      background: var(--text);
      color: #fff;
    }
  `,
})
export class SpecialText {
  protected readonly config = inject(Config);
  readonly special = input.required<Special>();
  /** Whether to show the end date even if the retailer's settings don't ask for it. */
  readonly isEndShown = input(false);
  readonly isNameShown = input(true);
  protected readonly audience = specialAudience;
  protected readonly tag = specialTag;
  protected readonly name = specialName;
  protected readonly end = specialEndDate;
  protected readonly limit = specialLimit;
  protected readonly legalTexts = specialLegalTexts;
}

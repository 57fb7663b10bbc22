import { Component, DestroyRef, OnInit, inject, input } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Events } from '../../../frame/events';
import { SpecialDetailsCtrl } from './special-details';

interface Shown {
  id: number;
  showProductsFrom?: string;
}

/**
 * The dialog of a special. If the shopper taps the badge of another special there, the dialog shows that one instead.
 */
@Component({
  selector: 'qv-special-dialog',
  imports: [SpecialDetailsCtrl],
  template: `
    @for (each of [shown]; track each) {
      <qv-special-details [specialId]="each.id" [showProductsFrom]="each.showProductsFrom" />
    }
  `,
})
export class SpecialDialog implements OnInit {
  private readonly state = inject(StateService);
  readonly specialId = input.required<number>();
  readonly showProductsFrom = input<string>();
  protected shown!: Shown;

  constructor() {
    const showOtherSpecial = (id: string) =>
      (this.shown = { id: Number(id), showProductsFrom: this.state.params['showFrom'] ?? undefined });
    inject(Events).on('dialogSpecial.change', showOtherSpecial, inject(DestroyRef));
  }

  ngOnInit(): void {
    this.shown = { id: this.specialId(), showProductsFrom: this.showProductsFrom() };
  }
}

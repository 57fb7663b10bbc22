import { Component, computed, input } from '@angular/core';

/** Shows a text with every occurrence of the query marked. */
@Component({
  selector: 'qv-search-highlight',
  template: `
    @for (part of parts(); track $index) {
      <span [class.qv-search-highlight]="$odd" [textContent]="part"></span>
    }
  `,
  styles: '.qv-search-highlight { font-weight: 700 }',
  // "12 Main St" stays so among Hebrew texts.
  host: { dir: 'auto' },
})
export class QvSearchHighlight {
  readonly query = input('');
  readonly option = input('');
  /** Plain and marked parts in turn. */
  protected readonly parts = computed(() => {
    const literally = this.query().replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
    return literally ? this.option().split(new RegExp(`(${literally})`, 'i')) : [this.option()];
  });
}

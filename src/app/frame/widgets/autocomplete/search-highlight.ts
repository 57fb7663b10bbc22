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
  // Keeps the word order of texts such as "12 Main St" on a page in Hebrew.
  host: { dir: 'auto' },
})
export class QvSearchHighlight {
  readonly query = input('');
  readonly option = input('');
  /** The parts of the text. Every second one matches the query. */
  protected readonly parts = computed(() => {
    const literally = this.query().replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
    return literally ? this.option().split(new RegExp(`(${literally})`, 'i')) : [this.option()];
  });
}

import { NgTemplateOutlet } from '@angular/common';
import { Component, DestroyRef, ElementRef, OnInit, TemplateRef, booleanAttribute, inject, input } from '@angular/core';
import { Places } from '../routing/places';
import { NearScreen } from './near-screen';
import { wait } from '../wait';

const TOGETHER = 6;

/**
 * The rows of a list, of which only those near the screen exist:
 *
 *     <near-rows [items]="group.items" [row]="row" />
 *     <ng-template #row let-item>...</ng-template>
 */
@Component({
  selector: 'near-rows',
  imports: [NearScreen, NgTemplateOutlet],
  template: `
    @for (from of starts; track from) {
      <ul
        [nearScreen]="isFirst() && !from"
        #part="nearScreen"
        [heightBefore]="heightsBefore?.[$index]"
        [style.--rows]="rowsFrom(from).length"
      >
        @if (part.near) {
          @for (item of rowsFrom(from); track item) {
            <li><ng-container [ngTemplateOutlet]="row()" [ngTemplateOutletContext]="{ $implicit: item }" /></li>
          }
        }
      </ul>
    }
  `,
  styles: `
    :host {
      display: block;
      container-type: inline-size;
    }

    /* What isn't drawn yet is about as high. */
    ul:empty {
      height: calc(var(--rows) * 88px);
    }

    li + li,
    ul + ul {
      border-block-start: 1px solid var(--line);
    }
  `,
})
export class NearRows<T> implements OnInit {
  private readonly destroyRef = inject(DestroyRef);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  readonly items = input.required<readonly T[]>();
  readonly row = input.required<TemplateRef<{ $implicit: T }>>();
  /** The screen begins with them. */
  readonly isFirst = input(false, { transform: booleanAttribute });
  private readonly places = inject(Places);
  /** Of its parts, where the shopper comes back: only with them "back" leads to the same row. */
  protected heightsBefore?: number[];

  ngOnInit(): void {
    const at = listsOfScreen().indexOf(this.element);
    // In a dialog.
    if (at < 0) return;
    const before = this.places.kept(NearRows) as number[][] | undefined;
    this.heightsBefore = before?.[at];
    this.places.keep(NearRows, () => listsOfScreen().map(heightsOf), this.destroyRef);
  }

  /** Scrolls to the item's row, if it is one of these. */
  async show(item: T): Promise<void> {
    const at = this.items().indexOf(item);
    const part = this.element.querySelectorAll(':scope > ul')[Math.floor(at / TOGETHER)];
    part?.scrollIntoView({ block: 'center' });
    // Its rows come once it is near.
    for (let tries = 0; part && !part.children.length && tries < 20; tries++) {
      await wait(50);
    }
    part?.children[at % TOGETHER]?.scrollIntoView({ block: 'center' });
  }

  protected get starts(): number[] {
    return Array.from({ length: Math.ceil(this.items().length / TOGETHER) }, (_, part) => part * TOGETHER);
  }

  protected rowsFrom(from: number): readonly T[] {
    return this.items().slice(from, from + TOGETHER);
  }
}

/** One for each group of what the screen lists. */
const listsOfScreen = () => [...document.querySelectorAll('#main near-rows')];
const heightsOf = (list: Element) =>
  [...list.querySelectorAll(':scope > ul')].map(part => part.getBoundingClientRect().height);

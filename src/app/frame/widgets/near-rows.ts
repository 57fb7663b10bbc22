import { NgTemplateOutlet } from '@angular/common';
import { Component, DestroyRef, ElementRef, OnInit, TemplateRef, booleanAttribute, inject, input } from '@angular/core';
import { Places } from '../routing/places';
import { NearScreen } from './near-screen';
import { wait } from '../wait';

const TOGETHER = 6;

/**
 * Shows the rows of a list, and draws only those near the visible part of the screen:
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

    /* The estimated height of rows that aren't drawn yet. */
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
  /** Whether to draw the first rows immediately, because they are probably visible when the screen opens. */
  readonly isFirst = input(false, { transform: booleanAttribute });
  private readonly places = inject(Places);
  /** The heights of the list's parts when the shopper left the screen. "Back" needs them to scroll to the same row. */
  protected heightsBefore?: number[];

  ngOnInit(): void {
    const at = listsOfScreen().indexOf(this.element);
    // Lists in a dialog aren't inside `#main`, and their heights aren't kept.
    if (at < 0) return;
    const before = this.places.getKept(NearRows) as number[][] | undefined;
    this.heightsBefore = before?.[at];
    this.places.keepOnLeave(NearRows, () => listsOfScreen().map(heightsOf), this.destroyRef);
  }

  /** Scrolls to the row of an item, if the item is in this list. */
  async scrollToItem(item: T): Promise<void> {
    const at = this.items().indexOf(item);
    const part = this.element.querySelectorAll(':scope > ul')[Math.floor(at / TOGETHER)];
    part?.scrollIntoView({ block: 'center' });
    // The rows are drawn once this part of the list is near the screen.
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

/** Returns all lists of the screen, which may have one for each group of items. */
const listsOfScreen = () => [...document.querySelectorAll('#main near-rows')];
const heightsOf = (list: Element) =>
  [...list.querySelectorAll(':scope > ul')].map(part => part.getBoundingClientRect().height);

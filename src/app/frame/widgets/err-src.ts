import { Directive, ElementRef, inject, input } from '@angular/core';

const AGAIN_AFTER = 5000;

/** Shows another picture when the first one can't be had, until it comes after all: the connection may have failed. */
@Directive({ selector: 'img[errSrc]', host: { '(error)': 'replace()' } })
export class ErrSrc {
  private readonly image = inject<ElementRef<HTMLImageElement>>(ElementRef).nativeElement;
  private wanted?: string;
  readonly errSrc = input.required<string>();

  protected replace(): void {
    const { image } = this;
    const wanted = image.getAttribute('src')!;
    // A missing replacement must not ask for itself for ever.
    if (wanted === this.errSrc()) return;
    image.src = this.errSrc();
    // Asked for again already, or the element shows something else by now.
    if (wanted === this.wanted) return;
    this.wanted = wanted;
    const again = new Image();
    again.onload = () => {
      if (this.wanted === wanted && image.getAttribute('src') === this.errSrc()) image.src = wanted;
    };
    const ask = () => (again.src = wanted);
    if (navigator.onLine) setTimeout(ask, AGAIN_AFTER);
    else addEventListener('online', ask, { once: true });
  }
}

import { Directive, input } from '@angular/core';

/** Shows another picture when the first one can't be had. */
@Directive({ selector: 'img[errSrc]', host: { '(error)': 'replace($any($event.target))' } })
export class ErrSrc {
  readonly errSrc = input.required<string>();

  protected replace(image: HTMLImageElement): void {
    // A missing replacement must not ask for itself for ever.
    if (image.getAttribute('src') !== this.errSrc()) image.src = this.errSrc();
  }
}

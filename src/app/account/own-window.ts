import { Directive, inject, input } from '@angular/core';
import { StateService } from '@uirouter/angular';

/** A form's text with links: they open a window of their own, so that what is typed beside them stays. */
export const inOwnWindow = (markup: string): string => markup.replace(/<a\s/gi, '<a target="_blank" ');

/** The address of a screen without the dialog that is open now, which would lie over it. */
export const bareAddress = (state: StateService, name: string): string => state.href(name, {}, { inherit: false })!;

/** A link from a form to a screen, such as the terms. It opens a window of its own as well. */
@Directive({ selector: 'a[ownWindow]', host: { target: '_blank', '[href]': 'address' } })
export class OwnWindow {
  private readonly state = inject(StateService);
  /** The screen's name. */
  readonly ownWindow = input.required<string>();

  protected get address(): string {
    return bareAddress(this.state, this.ownWindow());
  }
}

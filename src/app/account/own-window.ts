import { Directive, inject, input } from '@angular/core';
import { StateService } from '@uirouter/angular';

/** Makes all links in `markup` open a new window, so that the form with this text keeps what was typed. */
export const withLinksInNewWindow = (markup: string): string => markup.replace(/<a\s/gi, '<a target="_blank" ');

/** Returns the URL of a screen without the parameters of the open dialog, which would otherwise cover that screen. */
export const urlWithoutDialog = (state: StateService, name: string): string =>
  state.href(name, {}, { inherit: false })!;

/** A link in a form to a screen, such as the terms. It opens a new window, so that the form keeps what was typed. */
@Directive({ selector: 'a[ownWindow]', host: { target: '_blank', '[href]': 'address' } })
export class OwnWindow {
  private readonly state = inject(StateService);
  /** The screen's name. */
  readonly ownWindow = input.required<string>();

  protected get address(): string {
    return urlWithoutDialog(this.state, this.ownWindow());
  }
}

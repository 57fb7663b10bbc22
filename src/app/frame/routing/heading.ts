import { Injectable, inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';

/** Where the shopper is going. */
@Injectable({ providedIn: 'root' })
export class Heading {
  private readonly globals = inject(UIRouterGlobals);

  /** The screen that opens once the shopper has done or read what comes first. */
  wanted?: string;

  /** Whether that screen, or one inside it, shows or is about to. */
  isFor(screen: string): boolean {
    const { current, transition } = this.globals;
    return [current.name, transition?.to().name, this.wanted].some(name => `${name}.`.startsWith(`${screen}.`));
  }
}

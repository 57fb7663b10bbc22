import { Injectable, inject } from '@angular/core';
import { StateRule, UIRouter } from '@uirouter/angular';

/** Where the shopper is going. */
@Injectable({ providedIn: 'root' })
export class Destination {
  private readonly router = inject(UIRouter);

  /** The screen that opens once the shopper has done or read what comes first. */
  wanted?: string;

  /** Whether that screen, or one inside it, shows or is about to. */
  isFor(screen: string): boolean {
    const { current, transition } = this.router.globals;
    const names = [current.name || this.first, transition?.to().name, this.wanted];
    return names.some(name => `${name}.`.startsWith(`${screen}.`));
  }

  /** The next screen shows. */
  arrival(): Promise<void> {
    const { transitionService } = this.router;
    return new Promise(resolve => transitionService.onSuccess({}, () => resolve(), { invokeLimit: 1 }));
  }

  /** The screen of the address that opened the app, which the router hasn't begun with yet. */
  private get first(): string | undefined {
    const { urlService } = this.router;
    const rule = urlService.match(urlService.parts())?.rule;
    return rule?.type === 'STATE' ? (rule as StateRule).state.name : undefined;
  }
}

import { Injectable } from '@angular/core';

/** What the checkout's own buttons do while a step is open. Each step sets them when it starts. */
@Injectable({ providedIn: 'root' })
export class CheckoutSteps {
  nextView: () => unknown = () => undefined;
  previousView: () => unknown = () => undefined;
}

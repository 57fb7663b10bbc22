import { Directive } from '@angular/core';

/** Keeps the Enter key in a field from sending its form. */
@Directive({ selector: '[disableEnter]', host: { '(keydown.enter)': '$event.preventDefault()' } })
export class DisableEnter {}

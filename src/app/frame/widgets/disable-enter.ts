import { Directive } from '@angular/core';

/** Keeps the Enter key in a field from submitting the form. */
@Directive({ selector: '[disableEnter]', host: { '(keydown.enter)': '$event.preventDefault()' } })
export class DisableEnter {}

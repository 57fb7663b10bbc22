import { Directive, ElementRef, Injector, inject, input, output } from '@angular/core';
import {
  AbstractControl,
  FormsModule,
  NG_VALIDATORS,
  NgControl,
  NgForm,
  ValidationErrors,
  Validator,
} from '@angular/forms';
import { translate } from '../filters/translate';

/** Returns what is wrong with a value, as a text for the shopper. Returns undefined if the value is valid. */
export type Check = (value: string) => string | undefined;

let fields = 0;

/**
 * Validates a field with the function `check`. Its problem is shown beside the field once the shopper has left the
 * field or submitted the form:
 *
 *     <label class="field">
 *       <span>Email</span>
 *       <input #email="checked" name="email" [check]="isEmail" [(ngModel)]="user.email" />
 *       <small [problemOf]="email"></small>
 *     </label>
 */
@Directive({
  selector: '[check][ngModel]',
  exportAs: 'checked',
  providers: [{ provide: NG_VALIDATORS, useExisting: Checked, multi: true }],
  host: {
    '[attr.aria-required]': "check()('') ? true : null",
    '[attr.aria-invalid]': 'problem ? true : null',
    '[attr.aria-describedby]': 'problem && !isInLabel ? problemId : null',
  },
})
export class Checked implements Validator {
  readonly check = input.required<Check>();
  readonly problemId = `problem_${fields++}`;
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly form = inject(NgForm, { optional: true });
  private readonly injector = inject(Injector);

  validate({ value }: AbstractControl<string | null | undefined>): ValidationErrors | null {
    const problem = this.check()(value ?? '');
    return problem ? { problem } : null;
  }

  /**
   * Whether the field is inside a label. Then the problem is in the label as well, and a screen reader would read it
   * twice if `aria-describedby` pointed to it.
   */
  protected get isInLabel(): boolean {
    return !!this.element.closest('label');
  }

  /** The problem that is shown beside the field now, if any. */
  get problem(): string | undefined {
    const { errors, touched, value } = this.injector.get(NgControl);
    if (!errors || !(touched || this.form?.submitted)) return undefined;
    // Checks the value again, because the language may have changed since the validation.
    const problem = errors['problem'] && (this.check()(value ?? '') ?? errors['problem']);
    return problem ?? (errors['equal'] && translate('The passwords must match'));
  }
}

@Directive({
  selector: 'small[problemOf]',
  host: {
    class: 'problem',
    role: 'alert',
    '[id]': 'problemOf().problemId',
    '[hidden]': '!problemOf().problem',
    '[textContent]': 'problemOf().problem',
  },
})
export class ProblemOf {
  readonly problemOf = input.required<Checked>();
}

/** Emits `send` if a submitted form is valid. Otherwise, moves the focus to the first invalid field. */
@Directive({ selector: 'form[send]', exportAs: 'toSend', host: { class: 'stack' } })
export class FormToSend {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly form = inject(NgForm);
  readonly send = output();

  constructor() {
    this.form.ngSubmit.subscribe(() => {
      // Removes the problems that `showRefusal` has set, because the same values may be submitted again.
      for (const field of Object.values(this.form.controls)) field.updateValueAndValidity();
      if (this.form.invalid) focusFirstProblem(this.element);
      else this.send.emit();
    });
  }

  /** Shows beside a field why its value was refused, until the field is changed or the form is submitted again. */
  showRefusal(field: string, problem: string): void {
    this.form.controls[field]?.setErrors({ problem: translate(problem) });
    setTimeout(() => focusFirstProblem(this.element));
  }
}

/** Focuses the first invalid field of a form, or scrolls to it if it can't have the focus. */
export function focusFirstProblem(form: HTMLElement): void {
  const wrong = form.querySelector<HTMLElement>('.ng-invalid');
  // A captcha only has a hidden field.
  if (wrong?.matches('[type=hidden]')) wrong.parentElement?.scrollIntoView({ block: 'center' });
  else wrong?.focus();
}

/** What a form needs, for a component's `imports`. */
export const FORM = [Checked, FormToSend, FormsModule, ProblemOf] as const;

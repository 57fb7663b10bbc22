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

/** Answers what is wrong with a value, in the shopper's words; nothing while it fits. */
export type Check = (value: string) => string | undefined;

let fields = 0;

/**
 * A field with a rule of its own. What is wrong with it stands beside it once the shopper has left the field or sent
 * the form:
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

  /** The problem stands there, too, and is read out with the field's name: once is enough. */
  protected get isInLabel(): boolean {
    return !!this.element.closest('label');
  }

  /** What the shopper is told now. */
  get problem(): string | undefined {
    const { errors, touched, value } = this.injector.get(NgControl);
    if (!errors || !(touched || this.form?.submitted)) return undefined;
    // Asked anew, as the language may have changed since.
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

/** A form that is sent only once nothing is wrong with it; else the shopper is led to the first problem. */
@Directive({ selector: 'form[send]', exportAs: 'toSend', host: { class: 'stack' } })
export class FormToSend {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly form = inject(NgForm);
  readonly send = output();

  constructor() {
    this.form.ngSubmit.subscribe(() => {
      // What was refused may be sent again as it is.
      for (const field of Object.values(this.form.controls)) field.updateValueAndValidity();
      if (this.form.invalid) focusFirstProblem(this.element);
      else this.send.emit();
    });
  }

  /** Says beside a field why what was sent was refused, until the field is changed or the form is sent again. */
  refuse(field: string, problem: string): void {
    this.form.controls[field]?.setErrors({ problem: translate(problem) });
    setTimeout(() => focusFirstProblem(this.element));
  }
}

/** Leads the shopper who sent a form to the first thing that is wrong with it. */
export function focusFirstProblem(form: HTMLElement): void {
  const wrong = form.querySelector<HTMLElement>('.ng-invalid');
  // A captcha has no field to focus.
  if (wrong?.matches('[type=hidden]')) wrong.parentElement?.scrollIntoView({ block: 'center' });
  else wrong?.focus();
}

/** What a form needs, for a component's `imports`. */
export const FORM = [Checked, FormToSend, FormsModule, ProblemOf] as const;

import { Directive, Input } from '@angular/core';
import { AbstractControl, NG_VALIDATORS, ValidationErrors, Validator } from '@angular/forms';

/**
 * Gives the field for a repeated password the error `equal` until both passwords are the same, and not empty. The
 * attribute `confirmPassword` contains the first password. If it is null, the field isn't checked.
 */
@Directive({
  selector: '[confirmPassword][ngModel]',
  providers: [{ provide: NG_VALIDATORS, useExisting: ConfirmPassword, multi: true }],
})
export class ConfirmPassword implements Validator {
  private password?: string | null;
  private changed?: () => void;

  @Input({ required: true }) set confirmPassword(password: string | null | undefined) {
    this.password = password;
    this.changed?.();
  }

  registerOnValidatorChange(changed: () => void): void {
    this.changed = changed;
  }

  validate({ value }: AbstractControl<string>): ValidationErrors | null {
    return this.password === null || (this.password && value === this.password) ? null : { equal: true };
  }
}

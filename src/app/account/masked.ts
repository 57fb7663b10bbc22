import { Pipe, PipeTransform } from '@angular/core';

/**
 * Replaces all but the first three and last two characters of a phone number or e-mail address with asterisks, so that
 * only its owner recognises it.
 */
export function masked(text?: string | null): string {
  if (!text || text.length < 5) return text ?? '';
  return text.slice(0, 3) + '*'.repeat(text.length - 5) + text.slice(-2);
}

@Pipe({ name: 'masked' })
export class MaskedPipe implements PipeTransform {
  readonly transform = masked;
}

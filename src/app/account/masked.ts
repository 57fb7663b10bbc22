import { Pipe, PipeTransform } from '@angular/core';

/**
 * Returns a phone number or e-mail address with only its first three and last two characters, so that only its owner
 * recognises it.
 */
export function masked(text?: string | null): string {
  if (!text || text.length < 5) return text ?? '';
  return text.slice(0, 3) + '*'.repeat(text.length - 5) + text.slice(-2);
}

@Pipe({ name: 'masked' })
export class MaskedPipe implements PipeTransform {
  readonly transform = masked;
}

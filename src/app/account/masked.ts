import { Pipe, PipeTransform } from '@angular/core';

/** A phone number or e-mail address that only its owner recognises: its first three and last two characters. */
export function masked(text?: string | null): string {
  if (!text || text.length < 5) return text ?? '';
  return text.slice(0, 3) + '*'.repeat(text.length - 5) + text.slice(-2);
}

@Pipe({ name: 'masked' })
export class MaskedPipe implements PipeTransform {
  readonly transform = masked;
}

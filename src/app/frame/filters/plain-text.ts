import { Pipe, PipeTransform } from '@angular/core';

/** Returns the text of HTML without its markup. Each line and each paragraph ends with a line break. */
export function plainText(html: string): string {
  const lines = html.replace(/\s+/g, ' ').replace(/<br\b|<\/(p|div|li|h\d)>/gi, '\n$&');
  return /[<&]/.test(lines) ? new DOMParser().parseFromString(lines, 'text/html').body.textContent : lines;
}

@Pipe({ name: 'plainText' })
export class PlainTextPipe implements PipeTransform {
  readonly transform = plainText;
}

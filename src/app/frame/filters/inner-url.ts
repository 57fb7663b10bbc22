import { Pipe, PipeTransform } from '@angular/core';
import { useHash } from '../routing/address';

/** Returns the part with which all URLs within the phone app begin. */
const appBase = () => (useHash ? location.href.split('#')[0] + '#' : location.origin);

/** Converts a link to the web shop to a URL within the phone app. In a browser, returns the link unchanged. */
export function innerUrl(link: string): string {
  if (!link || !globalThis.nativeShell) return link;
  const host = link.lastIndexOf('.');
  const path = host < 0 ? -1 : link.indexOf('/', host);
  const query = link.indexOf('?');
  if (path >= 0) return appBase() + link.slice(path);
  if (host >= 0) return appBase() + (query < 0 ? '' : '/' + link.slice(query));
  if (link.startsWith('#!')) return appBase() + link.slice(2);
  if (link.startsWith('/')) return appBase() + link;
  return `${appBase()}/${link.startsWith('?') ? link : ''}`;
}

@Pipe({ name: 'innerUrl' })
export class InnerUrlPipe implements PipeTransform {
  readonly transform = innerUrl;
}

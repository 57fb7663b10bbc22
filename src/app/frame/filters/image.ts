import { Pipe, PipeTransform } from '@angular/core';
import { IMAGE_STORAGE } from '../content-host';
import { IMAGES_PATHS } from '../images';
import { interpolate } from './interpolate';
import { display } from './display';

export type ImageSize = 'small' | 'medium' | 'large' | 'x-large';

/** Returns the URL of a picture in the given size. If there is no picture, returns the URL of a placeholder. */
export function image(
  address: string | null | undefined,
  options: ImageSize | { size?: ImageSize; extension?: string } = 'medium',
): string {
  if (!address) return IMAGES_PATHS.MISSING_ICON;
  const url = interpolate(address, typeof options === 'string' ? { size: options } : options);
  if (/^http|^\/\/|zentaro/.test(url)) return url;
  return IMAGE_STORAGE + (url.startsWith('/') ? '' : '/') + url;
}

/** Replaces "%translate%" in the name of an icon with the suffix for the current language. */
export const translateImage = (address: string, suffixes?: Record<string, string>): string =>
  address?.replaceAll('%translate%', () => suffixes?.[display.language.culture] ?? '');

@Pipe({ name: 'image' })
export class ImagePipe implements PipeTransform {
  readonly transform = image;
}

@Pipe({ name: 'translateImage', pure: false })
export class TranslateImagePipe implements PipeTransform {
  readonly transform = translateImage;
}

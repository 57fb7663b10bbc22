import { Pipe, PipeTransform } from '@angular/core';
import type { Product, ProductImage } from '../../product/product';
import { IMAGE_STORAGE } from '../content-host';
import { IMAGES_PATHS } from '../images';
import { interpolate } from './interpolate';
import { settings } from './settings';

export type ImageSize = 'small' | 'medium' | 'large' | 'x-large';
type Pictured = Partial<Pick<Product, 'image' | 'images'>> | null | undefined;

/** The address of a picture in the wanted size; of the missing picture when there is none. */
export function image(
  address: string | null | undefined,
  options: ImageSize | { size?: ImageSize; extension?: string } = 'medium',
): string {
  if (!address) return IMAGES_PATHS.MISSING_ICON;
  const url = interpolate(address, typeof options === 'string' ? { size: options } : options);
  if (/^http|^\/\/|zentaro/.test(url)) return url;
  return IMAGE_STORAGE + (url.startsWith('/') ? '' : '/') + url;
}

const shown = (image: ProductImage | null | undefined, silent: boolean): image is ProductImage =>
  !!image?.url && (silent || !image.isSilent);

/** The address of a product's main picture; `silent` takes one that lists leave out, too. */
export const productImage = (product: Pictured, size?: ImageSize, silent = false): string =>
  image(shown(product?.image, silent) ? product?.image?.url : '', size);

/** A product's pictures, the main one first. */
export const productImages = (product: Pictured, silent = false): ProductImage[] =>
  [product?.image, ...(product?.images ?? [])].filter(each => shown(each, silent));

/** Puts the current language's suffix in place of "%translate%" in an icon's name. */
export const translateImage = (address: string, suffixes?: Record<string, string>): string =>
  address?.replaceAll('%translate%', () => suffixes?.[settings.language.culture] ?? '');

@Pipe({ name: 'image' })
export class ImagePipe implements PipeTransform {
  readonly transform = image;
}

@Pipe({ name: 'productImage' })
export class ProductImagePipe implements PipeTransform {
  readonly transform = productImage;
}

@Pipe({ name: 'productImages' })
export class ProductImagesPipe implements PipeTransform {
  readonly transform = productImages;
}

@Pipe({ name: 'translateImage', pure: false })
export class TranslateImagePipe implements PipeTransform {
  readonly transform = translateImage;
}

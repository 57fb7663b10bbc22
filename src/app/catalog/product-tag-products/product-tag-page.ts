import { inject } from '@angular/core';
import { RawParams } from '@uirouter/angular';
import { Api } from '../../frame/api/api';
import { ProductTag } from '../../product/product-tag';

/** A banner at the top of a product tag's screen. */
export interface LandingPageBanner {
  isMobile: number;
  isActive: boolean | number;
  imageUrl: string;
  href?: string;
}

export async function resolveProductTag({ productTagId }: RawParams): Promise<ProductTag> {
  const id = Number(productTagId);
  const request = { url: `/v2/retailers/:rid/product-tags/${id}` };
  const tag = id && (await inject(Api).request<ProductTag | null>(request, { fireAndForgot: true }));
  if (!tag) throw new Error('Page not found');
  return tag;
}

/** Returns the last active banner for phones, if there is one. */
export async function resolveProductTagBanner({ productTagId }: RawParams): Promise<LandingPageBanner | undefined> {
  const url = `/v2/retailers/:rid/landing-page-banner/${Number(productTagId)}`;
  // If the banner can't be loaded, the screen opens without it.
  const banners = await inject(Api)
    .request<LandingPageBanner[] | null>({ url }, { fireAndForgot: true })
    .catch(() => null);
  return (banners || []).findLast(({ isMobile, isActive }) => isMobile === 1 && isActive);
}

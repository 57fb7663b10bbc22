import type { Product } from './product';

/** A recipe, video or banner that belongs to a product. */
export interface Bumper {
  id: number;
  languageId?: number;
  retailerId?: number;
  isBumper?: true;
  isRecipe?: true;
  isVideo?: true;
  isBanner?: true;
  name?: string;
  image?: string;
  author?: string;
  description?: string;
  url?: string;
  pictureUrl?: string;
  mobilePictureUrl?: string;
  bannerHtml?: string;
  events?: unknown;
  /** Whether the video's player is shown. True from the shopper's tap until the video is scrolled out of view. */
  isPlaying?: boolean;
}

/** An entry in a list of products, which may also contain recipes, videos and banners. */
export type ListEntry = Product | Bumper;

export const isBumper = (entry: ListEntry): entry is Bumper => 'isBumper' in entry;

export const isProduct = (entry: ListEntry): entry is Product => !isBumper(entry);

/** Origin of the pictures and scripts that all retailers share. By default, they are on the shop's own server. */
export const CONTENT_HOST = qv.contentHost ?? location.origin;

/** Origin of the pictures whose URL is only a path, such as pictures of products. */
export const IMAGE_STORAGE = qv.imageStorage ?? CONTENT_HOST;

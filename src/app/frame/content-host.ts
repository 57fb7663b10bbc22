/** Where the maker keeps pictures that all retailers share; the phone app carries its own. */
export const CONTENT_HOST = qv.contentHost ?? location.origin;

/** Where pictures lie whose address is only a path, such as products'. */
export const IMAGE_STORAGE = qv.imageStorage ?? CONTENT_HOST;

/** Where the maker keeps pictures that all retailers share; the phone app carries its own. */
export const CONTENT_HOST = qv.contentHost ?? location.origin;

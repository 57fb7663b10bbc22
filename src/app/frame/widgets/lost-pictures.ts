import { IMAGES_PATHS } from '../images';
import { preloadWhenIdle } from '../later';

const AGAIN_AFTER = 5000;
const NOTHING = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';
/**
 * The picture that usually replaces one that fails to load. This reference keeps it in memory, so that it can be shown
 * without a network.
 */
const missing = new Image();
/** The original URL of each replaced picture. */
const lost = new WeakMap<HTMLImageElement, string>();

/**
 * Begins to replace pictures that fail to load, so that the browser doesn't show its symbol for a broken picture. The
 * replacement is the picture in the attribute `errSrc`, the usual one if `errSrc` is empty, or nothing without
 * `errSrc`. The original picture is requested again later, because the connection may have failed.
 */
export function replaceLostPictures(): void {
  const replaceIfImage = ({ target }: Event) => target instanceof HTMLImageElement && replaceAndRetry(target);
  document.addEventListener('error', replaceIfImage, { capture: true });
  preloadWhenIdle(() => {
    missing.src = IMAGES_PATHS.MISSING_ICON;
    return missing.decode();
  });
}

function replaceAndRetry(image: HTMLImageElement): void {
  // A `srcset` takes precedence over `src`. Removes it, because the browser would request its pictures again and again
  // instead of showing a replacement.
  const sets = [image, ...(image.closest('picture')?.querySelectorAll('source') ?? [])].filter(({ srcset }) => srcset);
  if (sets.length) return sets.forEach(each => each.removeAttribute('srcset'));
  const wanted = image.getAttribute('src')!;
  const errSrc = image.getAttribute('errSrc');
  const instead = errSrc === null ? NOTHING : errSrc || IMAGES_PATHS.MISSING_ICON;
  const isMissing = wanted === instead;
  image.src = isMissing ? NOTHING : instead;
  // Begins no new requests if the picture that failed is the replacement, or if the original one is already being
  // requested again.
  if (isMissing || lost.get(image) === wanted) return;
  lost.set(image, wanted);
  const again = new Image();
  let pause = AGAIN_AFTER;
  const requestAgain = () => image.isConnected && (again.src = wanted);
  const retryLater = () => {
    if (!navigator.onLine) return addEventListener('online', requestAgain, { once: true });
    setTimeout(requestAgain, pause);
    pause *= 2;
  };
  again.onerror = retryLater;
  again.onload = () => {
    // The element may have got another picture by now.
    const isWanted = lost.get(image) === wanted && [instead, NOTHING].includes(image.getAttribute('src')!);
    if (isWanted) image.src = wanted;
  };
  retryLater();
}

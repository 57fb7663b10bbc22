import { IMAGES_PATHS } from '../images';
import { later } from '../later';

const AGAIN_AFTER = 5000;
const NOTHING = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';
/** Shows for many: the browser has it at hand as long as somebody holds it. */
const missing = new Image();
/** What each of them was to show. */
const lost = new WeakMap<HTMLImageElement, string>();

/**
 * In place of a picture that can't be had stands the one that its `errSrc` names, the usual one where that is empty, and
 * without it nothing, but never the browser's sign; until it comes after all, as the connection may have failed.
 */
export function replaceLostPictures(): void {
  const check = ({ target }: Event) => target instanceof HTMLImageElement && replace(target);
  document.addEventListener('error', check, { capture: true });
  later(() => {
    missing.src = IMAGES_PATHS.MISSING_ICON;
    return missing.decode();
  });
}

function replace(image: HTMLImageElement): void {
  const wanted = image.getAttribute('src')!;
  const errSrc = image.getAttribute('errSrc');
  const instead = errSrc === null ? NOTHING : errSrc || IMAGES_PATHS.MISSING_ICON;
  const isMissing = wanted === instead;
  image.src = isMissing ? NOTHING : instead;
  // Asked for again already.
  if (isMissing || lost.get(image) === wanted) return;
  lost.set(image, wanted);
  const again = new Image();
  let pause = AGAIN_AFTER;
  const ask = () => image.isConnected && (again.src = wanted);
  const wait = () => {
    if (!navigator.onLine) return addEventListener('online', ask, { once: true });
    setTimeout(ask, pause);
    pause *= 2;
  };
  again.onerror = wait;
  again.onload = () => {
    // The element may show something else by now.
    const isWanted = lost.get(image) === wanted && [instead, NOTHING].includes(image.getAttribute('src')!);
    if (isWanted) image.src = wanted;
  };
  wait();
}

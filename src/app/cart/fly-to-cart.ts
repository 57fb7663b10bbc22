import type { Product } from '../product/product';
import { isMotionUnwanted } from '../frame/motion';

/**
 * Lets the picture of a product's tile fly to the header's cart button, if the tile is visible. Waits until the changed
 * cart is rendered.
 */
export const flyToCart = (product: Product): void =>
  void requestAnimationFrame(() => setTimeout(() => animateCopy(product)));

function animateCopy({ id }: Product): void {
  // The page may have several tiles of the product, for example behind a dialog, or in the suggestions of an earlier
  // search.
  const tiles = document.querySelectorAll(`[id="product_line_${id}"]`);
  const image = Array.from(tiles, tile => tile.querySelector('img')).find(each => each && isVisible(each));
  const target = document.getElementById('my-cart')?.getBoundingClientRect();
  if (!image || !target || isMotionUnwanted()) return;
  const { left, top, width, height } = image.getBoundingClientRect();
  const copy = image.cloneNode() as HTMLImageElement;
  copy.className = 'fly-cart';
  copy.alt = '';
  Object.assign(copy.style, {
    position: 'fixed',
    zIndex: '1000',
    pointerEvents: 'none',
    left: `${left}px`,
    top: `${top}px`,
    width: `${width}px`,
    height: `${height}px`,
  });
  document.body.append(copy);
  const [x, y] = [target.left + target.width / 2 - left - width / 2, target.top + target.height / 2 - top - height / 2];
  const there = { transform: `translate(${x}px, ${y}px) scale(${target.width / width})`, opacity: 0 };
  copy.animate([{}, there], { duration: 500, easing: 'ease-in' }).finished.finally(() => copy.remove());
}

function isVisible(image: HTMLElement): boolean {
  const { left, top, width, height } = image.getBoundingClientRect();
  const onTop = document.elementFromPoint(left + width / 2, top + height / 2);
  return !!onTop && !!image.closest('qv-product-tile')?.contains(onTop);
}

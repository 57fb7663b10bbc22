import { onDevice } from '../../frame/kept';
import type { Product } from '../../product/product';
import type { CartLine, NewLine } from '../types';

export const CART_ID_KEY = 'serverCartId';

/** Returns the id of the back end's cart that all tabs of this device share. */
export function storedCartId(): number | undefined {
  const id = Number(onDevice.getItem(CART_ID_KEY));
  return id > 0 ? id : undefined;
}

export const storeCartId = (id: number): void => onDevice.setItem(CART_ID_KEY, String(id));

export const forgetCartId = (): void => onDevice.removeItem(CART_ID_KEY);

type OldLine = Product & Pick<CartLine, 'isCase' | 'isPseudo' | 'comments' | 'quantity'>;

/** Returns the lines that an older version of the app stored on the device, and deletes them there. */
export function takeOldLines(): NewLine[] {
  const text = onDevice.getItem('myCart');
  onDevice.removeItem('myCart');
  try {
    const products = JSON.parse(text ?? '[]') as OldLine[];
    return products
      .filter(product => product?.id)
      .map(product => {
        const { isCase, isPseudo, comments, quantity, metaData } = product;
        return { product, isCase, isPseudo, comments, quantity, metaData };
      });
  } catch {
    return [];
  }
}

import { EnvironmentInjector, Type, createComponent } from '@angular/core';
import { UIRouter } from '@uirouter/angular';
import { idle } from '../../frame/later';
import { fetchScreen } from '../../frame/routing/screen';
import { Cart } from '../../cart/cart';
import { QvCartLine } from '../../cart/cart-line/cart-line';
import { CART_LINE_TYPES } from '../../cart/enums';
import { CartBar } from './cart-bar';

/**
 * Prepares the cart's screen while the browser is idle, so that it opens faster. Loads its code, and draws a line and
 * the bar without showing them, because a phone takes several times as long to draw something for the first time.
 */
export async function warmUpCartScreen(environmentInjector: EnvironmentInjector): Promise<void> {
  const { stateService } = environmentInjector.get(UIRouter);
  const drawUnseen = async (part: Type<unknown>, inputs: object = {}) => {
    await idle();
    const drawn = createComponent(part, { environmentInjector });
    for (const [name, value] of Object.entries(inputs)) drawn.setInput(name, value);
    drawn.changeDetectorRef.detectChanges();
    drawn.destroy();
  };
  await fetchScreen(stateService.get('app.cart'));
  const line = Object.values(environmentInjector.get(Cart).lines).find(({ type }) => type === CART_LINE_TYPES.PRODUCT);
  if (line) await drawUnseen(QvCartLine, { line });
  await drawUnseen(CartBar);
}

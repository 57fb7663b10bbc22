import { Ng2StateDeclaration } from '@uirouter/angular';
import { screen } from '../frame/routing/screen';

export const states: Ng2StateDeclaration[] = [
  screen({
    name: 'app.cart',
    url: '/cart',
    data: { bodyClass: 'cart', metaTags: { title: 'Cart ' } },
    load: () => import('../checkout/cart-screen/cart-screen').then(m => m.CartCtrl),
  }),
];

import { Ng2StateDeclaration } from '@uirouter/angular';
import { screen } from '../frame/routing/screen';
import { unbuilt } from '../frame/unbuilt/unbuilt';

export const states: Ng2StateDeclaration[] = [
  screen({
    name: 'app.cart',
    url: '/cart',
    data: { bodyClass: 'cart', metaTags: { title: 'Cart ' } },
    load: unbuilt,
  }),
];

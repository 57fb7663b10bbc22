import { Ng2StateDeclaration } from '@uirouter/angular';
import { ROOT_PARAMS } from './routing/root-params';

export const states: Ng2StateDeclaration[] = [
  { name: 'app', abstract: true, url: '?' + ROOT_PARAMS.join('&'), dynamic: true, data: {} },
];

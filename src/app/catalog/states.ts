import { Ng2StateDeclaration } from '@uirouter/angular';
import { HomeCtrl } from './home/home';

export const states: Ng2StateDeclaration[] = [
  { name: 'app.home', url: '/', views: { '$default@': { component: HomeCtrl } }, data: { bodyClass: 'home' } },
];

import { Ng2StateDeclaration } from '@uirouter/angular';

export const states: Ng2StateDeclaration[] = [];

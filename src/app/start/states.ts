import { Ng2StateDeclaration } from '@uirouter/angular';
import { languageInPath, languagePrefix } from '../frame/routing/language-path';
import { ROOT_PARAMS } from '../frame/routing/root-params';
import { toResolvables } from '../frame/routing/screen';
import { useLanguageOfUrl } from './follow-language';

/**
 * The parent state of all screens. It declares the language, and the parameters that any URL may have. Most of these
 * belong to dialogs.
 */
export const root: Ng2StateDeclaration = {
  name: 'app',
  abstract: true,
  url: `${languagePrefix}?${ROOT_PARAMS.join('&')}`,
  params: languageInPath ? { lang: { value: languageInPath, squash: false } } : {},
  dynamic: true,
  data: {},
  resolve: toResolvables({ languageConfig: useLanguageOfUrl }),
  // Sets the language before the screen loads its data. The data may have to wait until the shopper has chosen an area,
  // and the area dialog has to be in that language.
  resolvePolicy: { when: 'EAGER' },
};

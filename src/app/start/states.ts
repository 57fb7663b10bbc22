import { Ng2StateDeclaration } from '@uirouter/angular';
import { languageInPath, languagePrefix } from '../frame/routing/language-path';
import { ROOT_PARAMS } from '../frame/routing/root-params';
import { resolvables } from '../frame/routing/screen';
import { followLanguagePath } from './follow-language';

/** Above all screens: what any address may say, of which dialogs make up most, and the language. */
export const root: Ng2StateDeclaration = {
  name: 'app',
  abstract: true,
  url: `${languagePrefix}?${ROOT_PARAMS.join('&')}`,
  params: languageInPath ? { lang: { value: languageInPath, squash: false } } : {},
  dynamic: true,
  data: {},
  resolve: resolvables({ languageConfig: followLanguagePath }),
};

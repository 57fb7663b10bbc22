import { translate } from '../../frame/filters/translate';
import type { Check } from '../../frame/widgets/checked';

/** Checks the name of a list in a form. Returns the error message if the name is empty. */
export const listNameCheck: Check = name => (name.trim() ? undefined : translate('Please enter list name'));

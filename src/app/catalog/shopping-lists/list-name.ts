import { translate } from '../../frame/filters/translate';
import type { Check } from '../../frame/widgets/checked';

/** The rule of every form that takes a list's name. */
export const isListNamed: Check = name => (name.trim() ? undefined : translate('Please enter list name'));

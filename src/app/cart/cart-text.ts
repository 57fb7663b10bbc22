export { translate as cartText } from '../frame/filters/translate';

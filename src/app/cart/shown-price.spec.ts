import type { Config } from '../frame/config/config';
import { translate } from '../frame/filters/translate';
import { feeName } from './shown-price';

it.each([
  [undefined, 'Delivery fee'],
  [1, 'Delivery fee'],
  [2, 'Pickup fee'],
  [3, 'Pickup fee'],
  [4, 'Pickup fee'],
  [5, 'Express delivery fee'],
])('the fee of an area of type %s is called "%s"', (deliveryTypeId, name) => {
  const config = { branch: {}, getBranchArea: () => ({ deliveryTypeId }) } as Partial<Config> as Config;
  expect(translate(feeName(config))).toBe(name);
  expect(translate(`includes_${feeName(config)}`)).toBe(`Includes ${name.toLowerCase()}`);
});

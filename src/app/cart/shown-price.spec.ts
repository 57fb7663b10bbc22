import type { ChosenArea } from '../areas/chosen-area';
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
  const chosen = { branch: {}, getBranchArea: () => ({ deliveryTypeId }) } as Partial<ChosenArea> as ChosenArea;
  expect(translate(feeName(chosen))).toBe(name);
  expect(translate(`includes_${feeName(chosen)}`)).toBe(`Includes ${name.toLowerCase()}`);
});

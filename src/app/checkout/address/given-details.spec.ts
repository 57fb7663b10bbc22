import { keepDetails, keptDetails } from './given-details';

it('what was given for an order is forgotten after a day, and when nothing is left of it', () => {
  vi.useFakeTimers();
  keepDetails({ city: 'Haifa' });
  vi.advanceTimersByTime(23 * 60 * 60 * 1000);
  expect(keptDetails()).toEqual({ city: 'Haifa' });
  vi.advanceTimersByTime(2 * 60 * 60 * 1000);
  expect(keptDetails()).toEqual({});
  keepDetails({ city: 'Haifa' });
  keepDetails({});
  expect(localStorage['newAddress']).toBeUndefined();
  vi.useRealTimers();
});

import { dropDetails, keepDetails, keptDetails } from './given-details';

afterEach(() => vi.useRealTimers());

it('what was given for an order is its shopper’s alone, and forgotten after a day or when nothing is left of it', () => {
  vi.useFakeTimers();
  const address = { typed: { city: 'Haifa' }, begun: {} };
  keepDetails({ address }, 501);
  vi.advanceTimersByTime(23 * 60 * 60 * 1000);
  expect(keptDetails(501)).toEqual({ address });
  expect([keptDetails(502), keptDetails()]).toEqual([{}, {}]);
  vi.advanceTimersByTime(2 * 60 * 60 * 1000);
  expect(keptDetails(501)).toEqual({});
  expect(localStorage['newAddress']).toBeUndefined();
  keepDetails({ address }, 501);
  const times = { comments: 'Ring twice' };
  keepDetails({ times }, 501);
  keepDetails({ address: undefined }, 501);
  expect(keptDetails(501)).toEqual({ times });
  dropDetails();
  expect(localStorage['newAddress']).toBeUndefined();
});

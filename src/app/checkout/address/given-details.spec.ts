import { dropDetails, keepDetails, keptDetails } from './given-details';

afterEach(() => vi.useRealTimers());

it('returns stored details only to their shopper, and removes them after a day or when they are empty', () => {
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

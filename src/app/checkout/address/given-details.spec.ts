import { removeStoredDetails, storeDetails, getStoredDetails } from './given-details';

afterEach(() => vi.useRealTimers());

it('stores details typed in the checkout for a day, and only for the shopper who typed them', () => {
  vi.useFakeTimers();
  const address = { typed: { city: 'Haifa' }, begun: {} };
  storeDetails({ address }, 501);
  vi.advanceTimersByTime(23 * 60 * 60 * 1000);
  expect(getStoredDetails(501)).toEqual({ address });
  expect([getStoredDetails(502), getStoredDetails()]).toEqual([{}, {}]);
  vi.advanceTimersByTime(2 * 60 * 60 * 1000);
  expect(getStoredDetails(501)).toEqual({});
  expect(localStorage['newAddress']).toBeUndefined();
  storeDetails({ address }, 501);
  const times = { comments: 'Ring twice' };
  storeDetails({ times }, 501);
  storeDetails({ address: undefined }, 501);
  expect(getStoredDetails(501)).toEqual({ times });
  removeStoredDetails();
  expect(localStorage['newAddress']).toBeUndefined();
});

it('gives details without an owner only to a shopper who logs in within an hour', () => {
  vi.useFakeTimers();
  const times = { comments: 'Ring twice' };
  storeDetails({ times });
  expect([getStoredDetails(501), getStoredDetails()]).toEqual([{ times }, {}]);
  vi.advanceTimersByTime(61 * 60 * 1000);
  expect(getStoredDetails(502)).toEqual({});
});

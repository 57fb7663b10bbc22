import { Kept, OF_RETAILER, inTab, onDevice } from './kept';

const DAY = 24 * 60 * 60_000;

it('removing a shopper’s stored data keeps the choice about cookies', () => {
  onDevice.setItem('zentaroLanguageId', '{}');
  onDevice.setItem('approvedCookies', '{}');
  onDevice.setItem('newAddress', '{}');
  inTab.setItem('drafts', '{}');
  localStorage.setItem('of an outside script', '1');

  for (const storage of [onDevice, inTab]) storage.removeOwnedAndOtherRetailers('shopper', 'returning', 'guest');
  expect(Object.keys(localStorage).sort()).toEqual(['approvedCookies', 'of an outside script', 'zentaroLanguageId']);
  expect(sessionStorage).toHaveLength(0);

  onDevice.clearPersonalExcept(['approvedCookies']);
  expect({ ...localStorage }).toEqual({ approvedCookies: '{}', zentaroLanguageId: '{}' });
  onDevice.clearPersonalExcept();
  expect({ ...localStorage }).toEqual({ zentaroLanguageId: '{}' });
});

it('on a site of several retailers, a separate cart id is stored for each retailer', () => {
  const { mobileData } = qv;
  const at = (retailerId: number) =>
    Object.assign(qv, { mobileData: { ...mobileData, retailerId, multiRetailers: { is: true } } });
  at(1);
  onDevice.setItem('serverCartId', '7');
  onDevice.clearPersonalExcept(OF_RETAILER);
  at(2);
  expect(onDevice.getItem('serverCartId')).toBeNull();
  onDevice.setItem('serverCartId', '8');
  at(1);
  expect(onDevice.getItem('serverCartId')).toBe('7');
  onDevice.removeOwnedAndOtherRetailers('shopper');
  at(2);
  expect(onDevice.getItem('serverCartId')).toBeNull();
  Object.assign(qv, { mobileData });
  localStorage.clear();
});

it('on a site of several retailers, a retailer without a cart id gets the one that the former site has stored', () => {
  const { mobileData } = qv;
  Object.assign(qv, { mobileData: { ...mobileData, retailerId: 1, multiRetailers: { is: true } } });
  const startWith = (formerId: string) => {
    localStorage.setItem('serverCartId', formerId);
    return new Kept('localStorage', { serverCartId: ['device', 5] });
  };
  const kept = startWith('7');
  expect(kept.getItem('serverCartId')).toBe('7');
  expect(Object.keys(localStorage)).toContain('serverCartId.of.1.until');
  expect(startWith('8').getItem('serverCartId')).toBe('7');
  Object.assign(qv.mobileData, { retailerId: 2 });
  expect(kept.getItem('serverCartId')).toBeNull();
  Object.assign(qv, { mobileData });
  localStorage.clear();
});

it('on a site of several retailers, stored data expires separately for each retailer', () => {
  vi.useFakeTimers();
  const { mobileData } = qv;
  const at = (retailerId: number) =>
    Object.assign(qv, { mobileData: { ...mobileData, retailerId, multiRetailers: { is: true } } });
  at(1);
  onDevice.setItem('linesOverLimit', '{}');
  vi.advanceTimersByTime(8 * DAY);
  at(2);
  onDevice.setItem('linesOverLimit', '{}');
  vi.advanceTimersByTime(8 * DAY);
  expect(onDevice.getItem('linesOverLimit')).toBe('{}');
  at(1);
  expect(onDevice.getItem('linesOverLimit')).toBeNull();
  Object.assign(qv, { mobileData });
  vi.useRealTimers();
});

it('removes expired data from the browser’s storage when the app starts', () => {
  vi.useFakeTimers();
  const rules = { invitation: ['device', 5], choice: ['device'] } satisfies ConstructorParameters<typeof Kept>[1];
  const kept = new Kept('localStorage', rules);
  kept.setItem('invitation', '7');
  kept.setItem('choice', '8');
  vi.advanceTimersByTime(5 * 60_000 + 1);
  new Kept('localStorage', rules);
  expect({ ...localStorage }).toEqual({ choice: '8' });
  localStorage.clear();
  onDevice.setItem('newAddress', '{}');
  vi.advanceTimersByTime(DAY);
  expect(onDevice.getItem('newAddress')).toBe('{}');
  vi.advanceTimersByTime(1);
  expect(onDevice.getItem('newAddress')).toBeNull();
  expect(localStorage).toHaveLength(0);
  vi.useRealTimers();
});

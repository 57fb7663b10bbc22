import { TestBed } from '@angular/core/testing';
import { Config } from '../frame/config/config';
import { ChosenArea } from './chosen-area';
import { storeTypedPlace, renewTypedPlaceOnLeave, storedTypedPlace } from './typed-place';

const HOUR = 60 * 60_000;

it('remembers the typed area until a day after the shopper’s last visit', () => {
  vi.useFakeTimers();
  TestBed.configureTestingModule({ providers: [{ provide: Config, useValue: {} }] });
  const chosen = TestBed.inject(ChosenArea);
  TestBed.runInInjectionContext(() => renewTypedPlaceOnLeave(chosen));
  storeTypedPlace(chosen, { area: 'Haifa' });
  const comeBackAfter = (hours: number) => {
    vi.advanceTimersByTime(hours * HOUR);
    document.dispatchEvent(new Event('visibilitychange'));
    return storedTypedPlace().area;
  };
  expect([23, 23, 23, 25].map(comeBackAfter)).toEqual(['Haifa', 'Haifa', 'Haifa', null]);
  vi.useRealTimers();
});

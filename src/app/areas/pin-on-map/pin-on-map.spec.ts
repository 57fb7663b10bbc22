import { TestBed } from '@angular/core/testing';
import { Config } from '../../frame/config/config';
import { wait } from '../../frame/wait';
import { LocationService } from '../location-service';
import { GMap } from '../maps/g-map';
import { PinOnMap } from './pin-on-map';

it('emits no address if the map can’t be shown, even if the address is found later', async () => {
  const location = { lat: 32, lng: 34 };
  const reverseGeocode = () => wait(5).then(() => ({ address_components: [], geometry: { location } }));
  TestBed.configureTestingModule({
    providers: [
      { provide: Config, useValue: {} },
      { provide: GMap, useValue: { initMap: () => Promise.reject(new Error()), reverseGeocode } },
      { provide: LocationService, useValue: { getStartLocation: async () => location } },
    ],
  });
  const fixture = TestBed.createComponent(PinOnMap);
  const placed = vi.fn();
  fixture.componentInstance.placed.subscribe(placed);
  fixture.detectChanges();
  await wait(20);
  expect(placed.mock.calls).toEqual([[undefined]]);
});

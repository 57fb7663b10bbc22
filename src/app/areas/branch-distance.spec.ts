import { TestBed } from '@angular/core/testing';
import type { Branch } from '../frame/config/types';
import { BranchDistance } from './branch-distance';
import { LocationService } from './location-service';
import { QvGoogleMaps } from './maps/maps';
import { QvGoogleMapsUtil } from './maps/maps-util';

const getUserLocation = vi.fn();
const positionByAddress = vi.fn();
/** Mocks the route service. One degree of latitude counts as one kilometre, unless a test sets another response. */
const route = vi.fn();
const km = ({ origin, destination }: Record<string, { lat: number }>, done: (...answer: unknown[]) => void) => {
  const value = Math.abs(destination['lat' as never] - origin['lat' as never]) * 1000;
  done({ routes: [{ legs: [{ distance: { text: `${value / 1000} km`, value } }] }] }, 'OK');
};

let distances: BranchDistance;
const branch = (id: number, lat?: number): Branch => ({ id, lat, lon: lat && 35, city: 'Haifa' });

beforeEach(() => {
  vi.resetAllMocks();
  vi.useFakeTimers();
  getUserLocation.mockResolvedValue({ lat: 30, lng: 35 });
  route.mockImplementation(km);
  const DirectionsService = class {
    route = route;
  };
  TestBed.configureTestingModule({
    providers: [
      { provide: LocationService, useValue: { getUserLocation } },
      { provide: QvGoogleMaps, useValue: { load: () => Promise.resolve({ DirectionsService }) } },
      { provide: QvGoogleMapsUtil, useValue: { positionByAddress } },
    ],
  });
  distances = TestBed.inject(BranchDistance);
});

afterEach(() => void vi.useRealTimers());

it('calculates the distance to a branch’s city if the branch has no coordinates', async () => {
  positionByAddress.mockResolvedValue({ lat: 33, lng: 35 });
  const branches = [branch(1, 32), branch(2)];
  await distances.calcBranchesDistance(branches);
  expect(branches[0]).toMatchObject({ distanceNum: '2', distanceText: 'km', distanceValue: 2000 });
  expect(branches[1]).toMatchObject({ distanceNum: '3' });
});

it('calculates the distances to the other branches if one branch can’t be located', async () => {
  positionByAddress.mockRejectedValue({ statusCode: 500 });
  route.mockImplementationOnce((_, done) => done(null, 'ZERO_RESULTS'));
  const branches = [branch(1), branch(2, 31), branch(3, 32)];
  await distances.calcBranchesDistance(branches);
  expect(branches.map(each => each.distanceNum)).toEqual([undefined, undefined, '2']);
});

it('calculates road distances first for the branches that are nearest in a straight line', async () => {
  positionByAddress.mockResolvedValue({ lat: 30, lng: 35 });
  await distances.calcBranchesDistance([branch(1, 33), branch(2), branch(3, 28), branch(4, 31)]);
  expect(route.mock.calls.map(([{ destination }]) => destination.lat)).toEqual([31, 28, 33, 30]);
});

it('asks the maps service again if it has refused a request because there were too many', async () => {
  route.mockImplementationOnce((_, done) => done(null, 'OVER_QUERY_LIMIT'));
  const branches = [branch(1, 31)];
  const done = distances.calcBranchesDistance(branches);
  await vi.advanceTimersByTimeAsync(600);
  await done;
  expect(branches[0].distanceNum).toBe('1');
});

it('calculates the distance to a branch again only after the shopper has moved', async () => {
  const branches = [branch(1, 31), branch(2, 32)];
  await distances.calcBranchesDistance(branches.slice(1));
  await Promise.all([distances.calcBranchesDistance(branches), distances.calcBranchesDistance(branches)]);
  expect(route).toHaveBeenCalledTimes(2);
  getUserLocation.mockResolvedValue({ lat: 30, lng: 36 });
  await distances.calcBranchesDistance(branches);
  expect(route).toHaveBeenCalledTimes(4);
});

it('calculates no distances if the shopper doesn’t share their location', async () => {
  getUserLocation.mockResolvedValue(undefined);
  await distances.calcBranchesDistance([branch(1, 31)]);
  expect(route).not.toHaveBeenCalled();
});

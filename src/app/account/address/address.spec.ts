import { TestBed } from '@angular/core/testing';
import { UIRouterGlobals } from '@uirouter/angular';
import { AddressSetup, mockAddressServices } from '../../../testing/addresses';
import { DELIVERY_AREA_METHODS } from '../../areas/enums';
import { writePinned } from '../../areas/pinned-address';
import { Session } from '../session';
import type { Address } from '../types';
import { User } from '../user';
import { AccountAddress } from './address';

const { CITY, GOOGLE_MAPS } = DELIVERY_AREA_METHODS;

function create(setup: AddressSetup, address: Address) {
  const { providers, request } = mockAddressServices(setup);
  const settings = { addresses: [address] };
  const user = { settings, getUserSettings: vi.fn(async () => settings), refresh: async () => undefined };
  TestBed.configureTestingModule({
    providers: [
      ...providers,
      { provide: Session, useValue: { getUserLoginData: () => ({ uid: 7 }) } },
      { provide: UIRouterGlobals, useValue: { current: {} } },
      { provide: User, useValue: user },
    ],
  });
  return { fixture: TestBed.createComponent(AccountAddress), request, settings };
}

/** Renders the address section for a shopper with this address. */
async function open(setup: AddressSetup, address: Address, addressDetails?: string) {
  const { fixture, request, settings } = create(setup, address);
  fixture.componentRef.setInput('addressDetails', addressDetails);
  const update = async () => {
    for (let turn = 0; turn < 3; turn++) {
      fixture.detectChanges();
      await new Promise(resolve => setTimeout(resolve));
    }
  };
  await update();
  const element: HTMLElement = fixture.nativeElement;
  const type = async (id: string, text: string) => {
    const field = element.querySelector<HTMLInputElement>(`#${id}`)!;
    field.value = text;
    field.dispatchEvent(new Event('input'));
    field.dispatchEvent(new Event('blur'));
    await update();
  };
  const save = () => element.querySelector<HTMLButtonElement>('[type=submit]');
  const sent = () => request.mock.calls.map(([{ data }]) => data).filter(Boolean);
  return { section: fixture.componentInstance, settings, type, save, sent, request, update };
}

const own: AddressSetup = { retailer: { deliveryAreaMethod: GOOGLE_MAPS }, isEnabled: true };

it('editing an address changes the shopper’s account only when they save it', async () => {
  const { section, type, save, sent, settings, update } = await open(own, { id: 7, city: 'Haifa', text1: 'Herzl 5' });
  expect(save()).toBeNull();
  await type('addressText-input', 'Herzl 7');
  expect(settings.addresses[0].text1).toBe('Herzl 5');
  save()!.click();
  await update();
  expect(sent()).toEqual([{ addresses: [expect.objectContaining({ id: 7, city: 'Haifa', text1: 'Herzl 7' })] }]);
  // This test's account isn't reloaded after saving. The form must keep the new address all the same.
  expect(section.userAdress.text1).toBe('Herzl 7');
});

it('the address form keeps what the shopper has typed if saving fails', async () => {
  const { section, type, save, request, update } = await open(own, { city: 'Haifa', text1: 'Herzl 5' });
  await type('addressText-input', 'Herzl 7');
  request.mockRejectedValueOnce(new Error('No network'));
  save()!.click();
  await update();
  expect(section.userAdress.text1).toBe('Herzl 7');
  expect(save()).not.toBeNull();
});

it('an address isn’t saved in the account of another shopper who has logged in meanwhile', async () => {
  const { type, save, sent, settings, update } = await open(own, { city: 'Haifa', text1: 'Herzl 5' });
  await type('addressText-input', 'Herzl 7');
  save()!.click();
  Object.assign(settings, { id: 8 });
  await update();
  expect(sent()).toEqual([]);
});

it('if the address comes from a pin on the map, saves the typed street and house number in one line', async () => {
  const settings = { isGoogleMapDropPinValidateHouseNumAndStreet: true };
  const place = { placeId: '1', lat: 1, lng: 2, city: 'Haifa', text1: 'Haifa', country: 'Israel', countryCode: 'IL' };
  const pin = writePinned({ ...place, hasHouseNumberAndRoute: false });
  const { type, save, sent, update } = await open({ ...own, settings }, {}, pin);
  await type('street-input', 'Herzl');
  await type('house-number-input', '9');
  save()!.click();
  await update();
  const text1 = 'Herzl 9';
  expect(sent()).toEqual([{ addresses: [expect.objectContaining({ text1, street: '', houseNumber: '', lat: 1 })] }]);
  // Once it is saved, it can be edited like any other address.
  await type('zip-input', '3312105');
  save()!.click();
  await update();
  expect(sent()[1]).toEqual({ addresses: [expect.objectContaining({ text1, zipCode: '3312105' })] });
});

it('doesn’t fill in an address from a link', async () => {
  const { section } = await open(own, { city: 'Haifa', text1: 'Herzl 5' }, '{"city":"Haifa","text1":"Jaffa 1"}');
  expect(section.isChanged).toBe(false);
});

it('doesn’t save an address that the maps service doesn’t know', async () => {
  const settings = { isAddressVerificationEnabled: true };
  const { fixture, request } = create({ ...own, settings }, { city: 'Haifa', text1: 'Herzl 5' });
  const section = fixture.componentInstance;
  await section.load();
  section['form'].address.text1 = 'Nowhere';
  // The app's own form is saved with the personal details, which call only `validateAndRefresh`.
  expect(await section.validateAndRefresh()).toBe(true);
  await section['saveAddress']();
  expect(request.mock.calls.some(([{ data }]) => data)).toBe(false);
});

it('a stored city that can’t be chosen any more is removed only when the shopper edits the address', async () => {
  const address = { city: 'Atlantis', street: 'Herzl' };
  const { componentInstance: section } = create({ retailer: { deliveryAreaMethod: CITY } }, address).fixture;
  await section.load();
  expect(section['form'].address.city).toBeUndefined();
  expect(section.isChanged).toBe(false);
  section['form'].address.street = 'Jaffa';
  expect([section.isChanged, section.userAdress]).toEqual([true, { street: 'Jaffa' }]);
});

it('removes the old coordinates of an edited address if the retailer doesn’t verify addresses', async () => {
  const address = { city: 'Haifa', text1: 'Herzl 5', lat: 1, lng: 2, externalPlaceId: 'old' };
  const { componentInstance: section } = create({ ...own, settings: {} }, address).fixture;
  await section.load();
  section['form'].address.text2 = 'Ring twice';
  expect(section.userAdress).toMatchObject({ city: 'Haifa', text1: 'Herzl 5', text2: 'Ring twice' });
  expect(Object.keys(section.userAdress)).not.toContain('lat');
});

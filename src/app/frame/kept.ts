const DAY = 24 * 60;

/** Who owns a stored value, and after how many minutes it expires. Without minutes, it stays until it is removed. */
type Rule = [owner: Owner, minutes?: number];

export type Owner =
  /** Stays even when the storage is cleared, such as a payment in progress or the chosen language. */
  | 'anybody'
  /** Shared by all shoppers of the device, until the storage is cleared. */
  | 'device'
  /** For the current branch and area. Shared by all shoppers, and stays when an expired login clears the storage. */
  | 'place'
  /** Removed when the shopper logs out, when the login expires, and when another shopper logs in. */
  | 'shopper'
  /** Like "shopper", but stays when the login expires, so that the same shopper finds it after the next login. */
  | 'returning'
  /** What a guest has begun. It stays when the guest logs in, and is removed at the next logout. */
  | 'guest';

/** All keys that the app uses in `localStorage`. Code that uses another key doesn't compile. */
const ON_DEVICE = {
  // After a week, the bank has usually released an unused payment by itself.
  unansweredOrder: ['anybody', 7 * DAY],
  zentaroExternalCheckoutData: ['anybody'],
  zentaroExternalCheckoutUser: ['anybody'],
  zentaroLanguageId: ['anybody'],
  // How many logouts there have been on this device.
  logouts: ['anybody'],
  // A shopper's unsent changes to the cart. Contains the shopper's id, so they don't go into another shopper's cart.
  unsentOfReturning: ['anybody', 14 * DAY],
  // Filters for the whole shop. Those of a logged-in shopper contain their id, so they don't apply to anybody else.
  'zentaro-permanentFilters': ['anybody'],

  approvedCookies: ['device'],
  installAppShown: ['device'],
  isFirstUserLogin: ['device'],
  isLastVisitRetailer: ['device'],
  migration: ['device'],
  mobileNavbarSettings: ['device'],
  preventDialogsOnLoad: ['device'],
  zentaroDeepLinkReload: ['device'],
  zentaroDeviceShowPopUpWarning: ['device'],
  zentaroHomePageImageIndex: ['device'],

  // An invitation to register. An invited shopper who is still logged in has to log out first, so a logout mustn't
  // remove the invitation.
  inviteId: ['device'],
  promotionId: ['device'],

  zentaroArea: ['place'],
  zentaroAreaLeftForExpress: ['place'],
  zentaroAreaSupportedExpressDelivery: ['place'],
  zentaroBranchAreaId: ['place'],
  zentaroBranchId: ['place'],
  zentaroIsAreaChosen: ['place'],
  zentaroModeToggle: ['place'],
  // Data about the order that is being edited. They contain the area to which the shopper returns after the edit, so
  // they have to stay as long as the data of the current area.
  zentaroOrderEdit: ['place'],
  zentaroZipCode: ['place'],

  // Data of the cart. The cart's own code makes sure that another shopper doesn't get them.
  doneAdditions: ['device'],
  linesOverLimit: ['device', 14 * DAY],
  myCart: ['device'],
  serverCartId: ['device'],
  // An earlier release noted here whether an order's products still had to be added to the cart.
  zentaroAddEditOrderLines: ['device'],

  // The screen to open after the login. It is removed when the login dialog closes. It also expires soon, in case the
  // login dialog doesn't open, because a later login must ignore it.
  stateOnHold: ['guest', 1],

  ageRestriction: ['shopper'],
  area: ['shopper'],
  areaId: ['shopper'],
  deliveryArea: ['shopper'],
  expiredShopper: ['returning'],
  formerShopper: ['returning'],
  // "chosen" if a guest has chosen an area, and "used" if the guest has also put products into the cart.
  guestsArea: ['shopper'],
  hadOpenOrder: ['shopper'],
  latestCheckoutData: ['returning', DAY],
  leavingShopper: ['shopper'],
  newAddress: ['returning', DAY],
  ShippingTermConfirmTime: ['shopper'],
  unsentCartLines: ['returning'],
  userLoginData: ['shopper'],
  // These expire a day after the last visit, because the shopper may have typed this address for somebody else.
  zentaroTypedAddressText: ['shopper', DAY],
  zentaroTypedAreaAddressComponents: ['shopper', DAY],
  zentaroTypedAreaText: ['shopper', DAY],

  // No longer written, but analytics still reads them.
  branchId: ['device'],
  session: ['device'],
} satisfies Record<string, Rule>;

/** All keys that the app uses in `sessionStorage`, which belongs to one tab and survives reloads. */
const IN_TAB = {
  endedLogin: ['device'],
  lastPlace: ['device'],
  logouts: ['device'],
  userLoginAsReloadedFor: ['device'],
  zentaroSwitchedRetailer: ['device'],

  endedMembershipOf: ['returning'],
  // What logged-in shoppers have typed into forms.
  ownDrafts: ['returning'],
  unansweredConsent: ['returning'],
  untoldOrder: ['returning'],
  // Barcode of the shopping cart that the shopper is pushing through the branch. After some hours, somebody else may be
  // using that cart.
  zentaroScannedCart: ['shopper', 3 * 60],

  awaitedCoupon: ['guest', 10],
  checkoutBegun: ['guest'],
  // What guests have typed into forms. `restoreAndKeepDraft` also checks the age of each draft.
  drafts: ['guest', 10],
  invitedUser: ['guest'],
  sentCode: ['guest', 60],
  unreachedAddress: ['guest'],
} satisfies Record<string, Rule>;

/**
 * On a site of several retailers, each retailer has its own values for these keys, even if tabs of two retailers are
 * open.
 */
export const OF_RETAILER = [
  'linesOverLimit',
  'serverCartId',
  'unsentCartLines',
  'unsentOfReturning',
  'zentaro-permanentFilters',
  'zentaroExternalCheckoutData',
  'zentaroExternalCheckoutUser',
  'zentaroOrderEdit',
] as const satisfies DeviceKey[];

/**
 * Returns the name under which the browser stores a key. On a site of several retailers, it may contain the retailer's
 * id.
 */
export function storedNameOf(key: string, retailerId = qv.mobileData.retailerId): string {
  const isOfRetailer = (OF_RETAILER as readonly string[]).includes(key);
  return isOfRetailer && qv.mobileData.multiRetailers.is ? `${key}.of.${retailerId}` : key;
}

/**
 * Reads and writes the given keys in `localStorage` or `sessionStorage`. Other code must not use the browser's storage
 * directly. Only the start page's scripts do so, because they run before this class is loaded.
 */
export class Kept<Key extends string> {
  constructor(
    private readonly name: 'localStorage' | 'sessionStorage',
    private readonly rules: Record<Key, Rule>,
  ) {
    for (const key of Object.keys(rules) as Key[]) {
      const shared = this.storage.getItem(key);
      // The retailers' former site stored this without the retailer's id. That site may still be open in another tab,
      // and do so again. That mustn't replace what this retailer has stored since.
      if (shared && storedNameOf(key) !== key) {
        this.storage.removeItem(key);
        if (!this.getItem(key)) this.setItem(key, shared);
      }
      // Removes expired values now, because the code that reads them may never run again.
      if (rules[key][1]) this.getItem(key);
    }
  }

  getItem(key: Key): string | null {
    const until = this.storage.getItem(expiryKeyOf(key));
    if (until && Date.now() > Number(until)) this.removeItem(key);
    return this.storage.getItem(storedNameOf(key));
  }

  /** Without `minutes`, the value expires when the lists above say so. */
  setItem(key: Key, value: string, minutes = this.rules[key][1]): void {
    if (minutes) this.storage.setItem(expiryKeyOf(key), String(Date.now() + minutes * 60_000));
    this.storage.setItem(storedNameOf(key), value);
  }

  removeItem(key: Key): void {
    this.storage.removeItem(storedNameOf(key));
    this.storage.removeItem(expiryKeyOf(key));
  }

  /**
   * Removes the value that another retailer of the site has stored for one of the keys in `OF_RETAILER`, if
   * `isUnwanted` returns true for it.
   */
  removeItemOfRetailer(key: Key, retailerId: number, isUnwanted: (value: string) => boolean): void {
    const name = storedNameOf(key, retailerId);
    if (isUnwanted(this.storage.getItem(name) ?? '')) this.storage.removeItem(name);
  }

  /**
   * Removes all values of these owners. Also removes all values of the site's other retailers, except those marked as
   * 'anybody'.
   */
  removeOwnedAndOtherRetailers(...owners: Owner[]): void {
    for (const key of this.keysOf(...owners)) this.removeItem(key);
    // `removeItem` finds only the values of the current retailer.
    for (const name of Object.keys(this.storage)) {
      const [key, retailer] = name.split('.of.') as [Key, string?];
      const isOthers = retailer && ![storedNameOf(key), expiryKeyOf(key)].includes(name);
      if (isOthers && this.rules[key]?.[0] !== 'anybody') this.storage.removeItem(name);
    }
  }

  /**
   * Clears the storage, including what outside scripts have stored. Only the given keys stay, and those that are marked
   * as 'anybody' in the lists above.
   */
  clearPersonalExcept(others: readonly Key[] = []): void {
    const isStaying = (name: string) => {
      const [key] = name.split(/\.(?:of|until)\b/) as [Key];
      return this.rules[key]?.[0] === 'anybody' || others.includes(key);
    };
    const staying = Object.entries({ ...this.storage } as Record<string, string>).filter(([name]) => isStaying(name));
    this.storage.clear();
    for (const [name, value] of staying) this.storage.setItem(name, value);
  }

  keysOf(...owners: Owner[]): Key[] {
    return (Object.keys(this.rules) as Key[]).filter(key => owners.includes(this.rules[key][0]));
  }

  private get storage(): Storage {
    return globalThis[this.name];
  }
}

const expiryKeyOf = (key: string) => `${storedNameOf(key)}.until`;

/** Storage that all tabs share. */
export const onDevice = new Kept('localStorage', ON_DEVICE);
/** Storage of one tab, until the tab is closed. */
export const inTab = new Kept('sessionStorage', IN_TAB);

export type DeviceKey = keyof typeof ON_DEVICE;

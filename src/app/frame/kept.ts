const DAY = 24 * 60;

/** Whose a thing is, and for how many minutes it holds, if not until then. */
type Rule = [owner: Owner, minutes?: number];

export type Owner =
  /** Nothing takes it away but who put it there: money that is on its way, and the language to read in. */
  | 'anybody'
  /** The next shopper finds it, too, until the device is cleared. */
  | 'device'
  /** So they do where the device shops, also after a login that has expired. */
  | 'place'
  /** Goes with the shopper: when their login ends, in whichever way, and at another one's. */
  | 'shopper'
  /** Goes with them, too, but a login that only expires leaves it to them. Nobody else is shown it. */
  | 'returning'
  /** What somebody has begun who may be about to log in: it goes with the next logout. */
  | 'guest';

/** All that the app keeps on a device. What isn't in this list doesn't compile. */
const ON_DEVICE = {
  unansweredOrder: ['anybody'],
  zentaroExternalCheckoutData: ['anybody'],
  zentaroExternalCheckoutUser: ['anybody'],
  zentaroLanguageId: ['anybody'],
  // How often somebody has left.
  logouts: ['anybody'],
  // It names its shopper, and goes into nobody else's cart.
  unsentOfReturning: ['anybody', 14 * DAY],
  // They name their shopper, and filter nobody else's shop.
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

  // Who is logged in has to log out before anybody can register by an invitation.
  inviteId: ['device'],
  promotionId: ['device'],

  zentaroArea: ['place'],
  zentaroAreaLeftForExpress: ['place'],
  zentaroAreaSupportedExpressDelivery: ['place'],
  zentaroBranchAreaId: ['place'],
  zentaroBranchId: ['place'],
  zentaroIsAreaChosen: ['place'],
  zentaroModeToggle: ['place'],
  // Who was led to an order's area is still there.
  zentaroOrderEdit: ['place'],
  zentaroZipCode: ['place'],

  // The cart, which sees to it by itself whose it is.
  doneAdditions: ['device'],
  linesOverLimit: ['device', 14 * DAY],
  myCart: ['device'],
  serverCartId: ['device'],
  zentaroAddEditOrderLines: ['device'],

  // The login to which a press leads opens at once, or not at all.
  stateOnHold: ['guest', 1],

  ageRestriction: ['shopper'],
  area: ['shopper'],
  areaId: ['shopper'],
  deliveryArea: ['shopper'],
  expiredShopper: ['returning'],
  formerShopper: ['returning'],
  // Whether they have only "chosen" it, or "used" it, too.
  guestsArea: ['shopper'],
  hadOpenOrder: ['shopper'],
  latestCheckoutData: ['returning', DAY],
  leavingShopper: ['shopper'],
  newAddress: ['returning', DAY],
  ShippingTermConfirmTime: ['shopper'],
  unsentCartLines: ['returning'],
  userLoginData: ['shopper'],
  // A guest may have asked for somebody else, and who comes back days later, too. Each visit renews them.
  zentaroTypedAddressText: ['shopper', DAY],
  zentaroTypedAreaAddressComponents: ['shopper', DAY],
  zentaroTypedAreaText: ['shopper', DAY],

  // Nobody writes them any more. Analytics still looks.
  branchId: ['device'],
  session: ['device'],
} satisfies Record<string, Rule>;

/** All that a tab keeps over a reload. */
const IN_TAB = {
  endedLogin: ['device'],
  lastPlace: ['device'],
  logouts: ['device'],
  userLoginAsReloadedFor: ['device'],
  zentaroSwitchedRetailer: ['device'],

  endedMembershipOf: ['returning'],
  // What they have typed into forms.
  ownDrafts: ['returning'],
  unansweredConsent: ['returning'],
  untoldOrder: ['returning'],
  // The next day somebody else has it in the store.
  zentaroScannedCart: ['shopper', 3 * 60],

  awaitedCoupon: ['guest', 10],
  checkoutBegun: ['guest'],
  // Each ends after ten minutes.
  drafts: ['guest', 10],
  invitedUser: ['guest'],
  sentCode: ['guest', 60],
  unreachedAddress: ['guest'],
} satisfies Record<string, Rule>;

/** On a site of several retailers each has its own, also while tabs of two are open. */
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

/** How the storage calls it. */
export function nameOf(key: string): string {
  if (!(OF_RETAILER as readonly string[]).includes(key)) return key;
  const { multiRetailers, retailerId } = qv.mobileData;
  return multiRetailers.is ? `${key}.of.${retailerId}` : key;
}

/** The browser's own storage, for keys of a list. Elsewhere nobody touches it. */
export class Kept<Key extends string> {
  constructor(
    private readonly name: 'localStorage' | 'sessionStorage',
    private readonly rules: Record<Key, Rule>,
  ) {
    // Whoever doesn't come back to where it is read would leave it here for good.
    for (const key of Object.keys(rules) as Key[]) if (rules[key][1]) this.getItem(key);
  }

  getItem(key: Key): string | null {
    const until = this.storage.getItem(untilKey(key));
    if (until && Date.now() > Number(until)) this.removeItem(key);
    return this.storage.getItem(nameOf(key));
  }

  setItem(key: Key, value: string): void {
    const [, minutes] = this.rules[key];
    if (minutes) this.storage.setItem(untilKey(key), String(Date.now() + minutes * 60_000));
    this.storage.setItem(nameOf(key), value);
  }

  removeItem(key: Key): void {
    this.storage.removeItem(nameOf(key));
    this.storage.removeItem(untilKey(key));
  }

  /** All that these leave. */
  end(...owners: Owner[]): void {
    for (const key of this.keysOf(...owners)) this.removeItem(key);
    // At other retailers nobody would see to it.
    for (const name of Object.keys(this.storage)) {
      const [key, retailer] = name.split('.of.') as [Key, string?];
      const isOthers = retailer && ![nameOf(key), untilKey(key)].includes(name);
      if (isOthers && this.rules[key]?.[0] !== 'anybody') this.storage.removeItem(name);
    }
  }

  /** Also what isn't in the list, as that of an outside script. What is named stays, of whichever retailer. */
  clear(others: readonly Key[] = []): void {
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

const untilKey = (key: string) => `${nameOf(key)}.until`;

/** For all tabs, until it is taken away. */
export const onDevice = new Kept('localStorage', ON_DEVICE);
/** For one tab, until it is closed. */
export const inTab = new Kept('sessionStorage', IN_TAB);

export type DeviceKey = keyof typeof ON_DEVICE;

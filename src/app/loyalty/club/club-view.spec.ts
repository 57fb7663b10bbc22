import { ClubSituation, ClubView, LOYALTY_MODES, clubView } from './club-view';

const { LOOKUP, REGISTER } = LOYALTY_MODES;
const banner = { clientConfig: { banners: { mobileConnectToCardMembership: 'card.jpg' } } };
const membership = { id: 5, loyaltyClubId: 1, isExpired: false };
const toIdentify = { ...membership, loyaltyVerificationStatus: 1 };
const member = { ...membership, loyaltyCardId: '70010000504', loyaltyVerificationStatus: 2 };
const expired = { ...member, isExpired: true };
const renewable = { clientConfig: { isRenewActive: true, product: { renewRetailerProductId: 77 } } };

/** Returns the names of the parts that are shown. */
const shown = (situation: Omit<ClubSituation, 'driver' | 'mode'> & { driver?: object; mode?: 1 | 2 }) => {
  const view = clubView({ mode: REGISTER, ...situation, driver: { id: 1, ...situation.driver } });
  return (Object.keys(view) as (keyof ClubView)[]).filter(part => view[part]).join(' ');
};

it.each<[string, Parameters<typeof shown>[0], string]>([
  ['a new shopper', {}, 'entry modeSwitch registration registrationFields submit joins'],
  [
    'a new shopper who wants to connect an existing card',
    { mode: LOOKUP },
    'entry modeSwitch looksUp lookupFields submit captcha',
  ],
  [
    'a club that can’t connect existing cards',
    { driver: { isRegisterOnly: true } },
    'entry registration registrationFields submit joins',
  ],
  ['a club that only connects existing cards', { driver: { isLookupOnly: true } }, 'entry looksUp lookupFields submit'],
  [
    'a club that only connects existing cards, after a first attempt',
    { driver: { isLookupOnly: true }, connectClubActive: true },
    'entry looksUp lookupFields submit captcha',
  ],
  [
    'a club whose settings switch off joining',
    { connectClubActive: true },
    'entry looksUp lookupFields submit captcha',
  ],
  [
    'a club whose settings switch off connecting a card',
    { joinClubActive: true },
    'entry registration registrationFields submit joins',
  ],
  [
    'a club with its own registration page',
    { driver: { clientConfig: { url: { registrationUrl: '/join' } } } },
    'entry modeSwitch registration submit joins',
  ],
  [
    'a membership that isn’t verified yet',
    { membership },
    'entry modeSwitch registration registrationFields submit joins',
  ],
  [
    'a member who still has to identify themselves',
    { membership: toIdentify },
    'entry looksUp lookupFields submit captcha',
  ],
  [
    'a member who still has to identify themselves, if the club has a picture for this',
    { membership: toIdentify, driver: banner },
    'entry banner looksUp captcha',
  ],
  [
    'a member who still has to identify themselves, after a tap on that picture',
    { membership: toIdentify, driver: banner, isIdentificationFormShown: true },
    'entry looksUp lookupFields submit captcha',
  ],
  ['a member with a valid card', { membership: member }, 'joins'],
  [
    'an expired membership that can’t be renewed',
    { membership: expired },
    'entry modeSwitch registration registrationFields submit joins',
  ],
  ['an expired membership that can be renewed', { membership: expired, driver: renewable }, 'entry renewal joins'],
  [
    'an expired membership, if the shopper enters another card',
    { membership: expired, driver: renewable, mode: LOOKUP, isIdentificationFormShown: true },
    'entry modeSwitch looksUp lookupFields submit captcha',
  ],
])('a club’s form shows only the parts that are needed for %s', (_, situation, parts) => {
  expect(shown(situation)).toBe(parts);
});

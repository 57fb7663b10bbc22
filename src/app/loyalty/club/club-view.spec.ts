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
  ['a new shopper who already has a card', { mode: LOOKUP }, 'entry modeSwitch looksUp lookupFields submit captcha'],
  [
    'a club that has no search for members',
    { driver: { isRegisterOnly: true } },
    'entry registration registrationFields submit joins',
  ],
  ['a club that nobody can join', { driver: { isLookupOnly: true } }, 'entry looksUp lookupFields submit'],
  [
    'a club that nobody can join, after a first search',
    { driver: { isLookupOnly: true }, connectClubActive: true },
    'entry looksUp lookupFields submit captcha',
  ],
  [
    'a club whose settings only allow to connect a card',
    { connectClubActive: true },
    'entry looksUp lookupFields submit captcha',
  ],
  [
    'a club whose settings only allow to join',
    { joinClubActive: true },
    'entry registration registrationFields submit joins',
  ],
  [
    'a club with its own registration page',
    { driver: { clientConfig: { url: { registrationUrl: '/join' } } } },
    'entry modeSwitch registration submit joins',
  ],
  ['an unverified membership', { membership }, 'entry modeSwitch registration registrationFields submit joins'],
  ['a member who has to identify', { membership: toIdentify }, 'entry looksUp lookupFields submit captcha'],
  [
    'a member who has to identify, with a picture for that',
    { membership: toIdentify, driver: banner },
    'entry banner looksUp captcha',
  ],
  [
    'a member who has to identify, after a tap on the picture',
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
    'an expired membership, for which the shopper enters another card',
    { membership: expired, driver: renewable, mode: LOOKUP, isIdentificationFormShown: true },
    'entry modeSwitch looksUp lookupFields submit captcha',
  ],
])('the club’s form shows the right parts for %s', (_, situation, parts) => {
  expect(shown(situation)).toBe(parts);
});

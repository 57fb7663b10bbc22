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
  ['a newcomer', {}, 'entry modeSwitch registration registrationFields submit joins'],
  ['a newcomer with a card', { mode: LOOKUP }, 'entry modeSwitch looksUp lookupFields submit captcha'],
  ['a club to join only', { driver: { isRegisterOnly: true } }, 'entry registration registrationFields submit joins'],
  ['a club that only knows its members', { driver: { isLookupOnly: true } }, 'entry looksUp lookupFields submit'],
  [
    'the same after a first try',
    { driver: { isLookupOnly: true }, connectClubActive: true },
    'entry looksUp lookupFields submit captcha',
  ],
  ['a club to connect to only', { connectClubActive: true }, 'entry looksUp lookupFields submit captcha'],
  ['a club without a choice', { joinClubActive: true }, 'entry registration registrationFields submit joins'],
  [
    'a club with a page of its own',
    { driver: { clientConfig: { url: { registrationUrl: '/join' } } } },
    'entry modeSwitch registration submit joins',
  ],
  ['a membership not verified yet', { membership }, 'entry modeSwitch registration registrationFields submit joins'],
  ['who is to identify', { membership: toIdentify }, 'entry looksUp lookupFields submit captcha'],
  ['the same, by a picture', { membership: toIdentify, driver: banner }, 'entry banner looksUp captcha'],
  [
    'who tapped the picture',
    { membership: toIdentify, driver: banner, isIdentificationFormShown: true },
    'entry looksUp lookupFields submit captcha',
  ],
  ['a member', { membership: member }, 'joins'],
  [
    'a member whose time is over',
    { membership: expired },
    'entry modeSwitch registration registrationFields submit joins',
  ],
  ['the same where more of it is sold', { membership: expired, driver: renewable }, 'entry renewal joins'],
  [
    'who has another card instead',
    { membership: expired, driver: renewable, mode: LOOKUP, isIdentificationFormShown: true },
    'entry modeSwitch looksUp lookupFields submit captcha',
  ],
])('the form shows %s what they can do', (_, situation, parts) => {
  expect(shown(situation)).toBe(parts);
});

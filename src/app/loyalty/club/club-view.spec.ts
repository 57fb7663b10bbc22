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
  ['shows new shoppers the form for joining', {}, 'entry modeSwitch registration registrationFields submit joins'],
  [
    'shows the form for connecting a club card if the shopper already has one',
    { mode: LOOKUP },
    'entry modeSwitch looksUp lookupFields submit captcha',
  ],
  [
    'offers only joining if the club can’t connect existing cards',
    { driver: { isRegisterOnly: true } },
    'entry registration registrationFields submit joins',
  ],
  [
    'offers only connecting a card if shoppers can’t join the club here',
    { driver: { isLookupOnly: true } },
    'entry looksUp lookupFields submit',
  ],
  [
    'asks for a captcha after the first attempt to connect a card',
    { driver: { isLookupOnly: true }, connectClubActive: true },
    'entry looksUp lookupFields submit captcha',
  ],
  [
    'offers only connecting a card if the settings switch off joining',
    { connectClubActive: true },
    'entry looksUp lookupFields submit captcha',
  ],
  [
    'offers only joining if the settings switch off connecting a card',
    { joinClubActive: true },
    'entry registration registrationFields submit joins',
  ],
  [
    'has no fields for joining if the club has a separate page for them',
    { driver: { clientConfig: { url: { registrationUrl: '/join' } } } },
    'entry modeSwitch registration submit joins',
  ],
  [
    'shows the form for joining if the membership isn’t verified yet',
    { membership },
    'entry modeSwitch registration registrationFields submit joins',
  ],
  [
    'asks members who haven’t identified themselves yet for their card',
    { membership: toIdentify },
    'entry looksUp lookupFields submit captcha',
  ],
  [
    'shows the club’s picture instead of the form if members have to identify themselves',
    { membership: toIdentify, driver: banner },
    'entry banner looksUp captcha',
  ],
  [
    'shows the form for connecting a card after a tap on the club’s picture',
    { membership: toIdentify, driver: banner, isIdentificationFormShown: true },
    'entry looksUp lookupFields submit captcha',
  ],
  ['shows no form to a member with a valid card', { membership: member }, 'joins'],
  [
    'shows the form for joining if an expired membership can’t be renewed',
    { membership: expired },
    'entry modeSwitch registration registrationFields submit joins',
  ],
  ['offers to renew an expired membership', { membership: expired, driver: renewable }, 'entry renewal joins'],
  [
    'lets a shopper with an expired membership enter another card',
    { membership: expired, driver: renewable, mode: LOOKUP, isIdentificationFormShown: true },
    'entry modeSwitch looksUp lookupFields submit captcha',
  ],
])('the screen of a loyalty club %s', (_, situation, parts) => {
  expect(shown(situation)).toBe(parts);
});

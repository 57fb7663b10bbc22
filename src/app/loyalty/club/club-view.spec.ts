import { ClubSituation, ClubView, LOYALTY_MODES, clubView } from './club-view';

const { LOOKUP, REGISTER } = LOYALTY_MODES;
const banner = { clientConfig: { banners: { mobileConnectToCardMembership: 'card.jpg' } } };
const membership = { id: 5, loyaltyClubId: 1, isExpired: false };
const toIdentify = { ...membership, loyaltyVerificationStatus: 1 };
const member = { ...membership, loyaltyCardId: '70010000504', loyaltyVerificationStatus: 2 };

/** The names of all that shows. */
const shown = (situation: Omit<ClubSituation, 'driver' | 'mode'> & { driver?: object; mode?: 1 | 2 }) => {
  const view = clubView({ mode: REGISTER, ...situation, driver: { id: 1, ...situation.driver } });
  return (Object.keys(view) as (keyof ClubView)[]).filter(part => view[part]).join(' ');
};

it.each<[string, Parameters<typeof shown>[0], string]>([
  ['a newcomer', {}, 'entry modeSwitch registration registrationFields submit joins'],
  ['a newcomer with a card', { mode: LOOKUP }, 'entry modeSwitch lookupFields submit captcha'],
  ['a club to join only', { driver: { isRegisterOnly: true } }, 'entry registration registrationFields submit joins'],
  ['a club that only knows its members', { driver: { isLookupOnly: true } }, 'entry lookupFields submit joins'],
  [
    'the same after a first try',
    { driver: { isLookupOnly: true }, connectClubActive: true },
    'entry lookupFields submit captcha',
  ],
  ['a club without a choice', { joinClubActive: true }, 'entry registration registrationFields submit joins'],
  [
    'a club with a page of its own',
    { driver: { clientConfig: { url: { registrationUrl: '/join' } } } },
    'entry modeSwitch registration submit joins',
  ],
  ['a membership not verified yet', { membership }, 'entry modeSwitch registration registrationFields submit joins'],
  ['who is to identify, by a picture', { membership: toIdentify, driver: banner }, 'entry banner joins'],
  [
    'who tapped the picture',
    { membership: toIdentify, driver: banner, isIdentificationFormShown: true },
    'entry lookupFields submit joins',
  ],
  ['a member', { membership: member }, 'joins'],
  ['a member whose time is over', { membership: { ...member, isExpired: true } }, 'entry joins'],
])('the form shows %s what they can do', (_, situation, parts) => {
  expect(shown(situation)).toBe(parts);
});

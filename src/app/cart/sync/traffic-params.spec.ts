import { trafficParams } from './traffic-params';

it('tells the back end which advertisement the shopper has followed, but no codes from links in e-mails', () => {
  const personal = ['token', 'userId', 'email', 'resetPasswordCode', 'emailVerification', 'invitedUser'];
  const href = `https://shop.example/?utm_source=news&${personal.map(name => `${name}=1`).join('&')}`;
  expect(trafficParams('', { href, hostname: 'shop.example' })).toEqual({ utm_source: 'news' });
});

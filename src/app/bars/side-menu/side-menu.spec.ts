import type { StateService } from '@uirouter/angular';
import type { LoyaltyDriver } from '../../loyalty/types';
import type { RetailerSettings } from '../../frame/config/types';
import { cashbackClub } from './loyalty-banner';
import { menuLinks } from '../../catalog/links/retailer-links';

describe('the side menu', () => {
  it('lists the retailer’s main links, and “More links” if there are others', () => {
    const state = { href: (name: string, params: object) => name + JSON.stringify(params) } as unknown as StateService;
    const retailer = {
      toolbar: [
        { id: 1, name: 'Inside', location: 1, embedded: true, url: 'https://x.example' },
        { id: 2, name: 'Outside', location: 1, url: 'https://x.example' },
        { id: 3, name: 'Own page', location: 1, url: '/cart' },
      ],
      publishedWebPages: [{ id: 4, name: 'Page', locationInWebsite: 1 }],
    } as RetailerSettings;
    const { primaryLinks, showMoreLinks } = menuLinks(retailer, state);
    expect(primaryLinks.map(({ text, href, target }) => [text, href, target])).toEqual([
      ['Inside', 'app.links{"linkId":1}', undefined],
      ['Outside', 'https://x.example', '_blank'],
      ['Own page', '/cart', undefined],
      ['Page', 'app.webPage{"id":4}', undefined],
    ]);
    expect(showMoreLinks).toBe(false);
    retailer.publishedWebPages!.push({ id: 5, name: 'Small print', locationInWebsite: 2 });
    expect(menuLinks(retailer, state).showMoreLinks).toBe(true);
  });

  const menu = { isActive: true };
  const driver: LoyaltyDriver = {
    id: 1,
    loyaltyClubDriverId: 7,
    loyaltyClubIds: [70],
    clientConfig: { loyaltyClubs: { 70: { pointsToCashback: true, loyaltyPages: { menu } } } },
  };
  it.each<[string, number, LoyaltyDriver['loyaltyClubDriverId'], boolean]>([
    ['member: banner', 70, 7, true],
    ['member of another club: no banner', 71, 7, false],
    ['member of another provider’s club: no banner', 70, 8, false],
  ])('shows the loyalty club’s banner only to its members (%s)', (_, loyaltyClubId, loyaltyClubDriverId, isShown) => {
    const retailer = { loyaltyClubDriver: driver, loyaltyClubDrivers: [driver] } as RetailerSettings;
    const found = cashbackClub({ loyaltyClubs: [{ id: 5, loyaltyClubId, loyaltyClubDriverId }] }, retailer);
    expect(found?.menu).toBe(isShown ? menu : undefined);
    expect(cashbackClub({}, undefined)).toBeUndefined();
  });
});

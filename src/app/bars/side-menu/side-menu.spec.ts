import type { StateService } from '@uirouter/angular';
import type { LoyaltyDriver } from '../../loyalty/types';
import type { RetailerSettings } from '../../frame/config/types';
import { cashbackClub } from './loyalty-banner';
import { menuLinks } from '../../catalog/links/retailer-links';

describe('the side menu', () => {
  it("lists the retailer's main links, and has an entry for more links if there are others", () => {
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
  it.each([
    { name: 'a member', loyaltyClubId: 70, loyaltyClubDriverId: 7 as const, greeted: true },
    { name: 'a member of another club', loyaltyClubId: 71, loyaltyClubDriverId: 7 as const, greeted: false },
    { name: "a member of another provider's club", loyaltyClubId: 70, loyaltyClubDriverId: 8 as const, greeted: false },
  ])('greets only the members of a cashback club ($name)', ({ loyaltyClubId, loyaltyClubDriverId, greeted }) => {
    const retailer = { loyaltyClubDriver: driver, loyaltyClubDrivers: [driver] } as RetailerSettings;
    const found = cashbackClub({ loyaltyClubs: [{ id: 5, loyaltyClubId, loyaltyClubDriverId }] }, retailer);
    expect(found?.menu).toBe(greeted ? menu : undefined);
    expect(cashbackClub({}, undefined)).toBeUndefined();
  });
});

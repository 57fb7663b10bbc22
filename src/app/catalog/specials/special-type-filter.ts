import { translate } from '../../frame/filters/translate';
import type { LoyaltyDriver } from '../../loyalty/types';
import type { SideFilter } from '../filters/side-filter';

const FOR_ALL = 0;
const CLUBS = 'loyaltyClubsIds';

/**
 * Returns a filter with which the shopper sees only the specials for everyone, or only those of one provider of loyalty
 * clubs. Returns undefined if the retailer has no clubs.
 */
export function createSpecialTypeFilter(drivers: readonly LoyaltyDriver[] = []): SideFilter | undefined {
  const withClubs = drivers.filter(({ loyaltyClubIds }) => loyaltyClubIds?.length);
  if (!withClubs.length) return undefined;
  const createItem = (value: number, title: string, club = '', word?: string) => ({
    value,
    word,
    get names() {
      return translate(title).replace('{club name}', () => club);
    },
  });
  const filter: SideFilter = {
    name: 'type',
    title: () => translate('Special type'),
    items: [
      createItem(FOR_ALL, 'General specials', '', 'regular'),
      ...withClubs.map(({ id, name = '' }) => createItem(id, '{club name} Specials', name)),
    ],
    isInOrder: true,
    selected: [],
    parse: params => {
      // The list is only filtered if exactly one type is selected.
      if (filter.selected.length !== 1) return;
      const must = ((params.filters ??= {}).must ??= {});
      const [selected] = filter.selected;
      const clubs = withClubs.find(({ id }) => id === selected)?.loyaltyClubIds;
      if (selected === FOR_ALL) must.missing = [CLUBS];
      else if (clubs) Object.assign(must, { exists: [CLUBS], term: { ...must.term, [CLUBS]: clubs } });
    },
  };
  return filter;
}

/** The retailer configuration, as far as the back end itself reads it. */
export interface Retailer extends Record<string, unknown> {
  id: number;
  settings: Record<string, unknown>;
}

export function createRetailer(
  settings: Record<string, unknown> = {},
  retailer: Record<string, unknown> = {},
): Retailer {
  return {
    id: 1,
    name: 'Green Basket',
    title: 'Green Basket',
    status: 2,
    culture: 'en',
    languageId: 2,
    languages: [{ languageId: 2 }, { languageId: 1 }],
    branches: [],
    ...retailer,
    settings: { ...settings },
  };
}

/** The request for the retailer's configuration. */
export const CONFIGURATION = { url: 'retailers/:rid/configuration', params: { isDoEbt: 1 } };

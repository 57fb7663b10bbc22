/** The request for what the back end says of the retailer. */
export const CONFIGURATION = { url: 'retailers/:rid/configuration', params: { isDoEbt: 1 } };

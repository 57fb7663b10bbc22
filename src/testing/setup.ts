/** Sets the global data that the app otherwise gets from its start page. */
Object.assign(globalThis, {
  qv: {
    mobileData: {
      retailerId: 1,
      retailerLanguageId: 2,
      retailerCulture: 'en',
      showCouponsSpecials: false,
      currencySymbol: '₪',
      siteMainColor: '0A7A4B',
      timeZoneOffset: -120,
      companyDetails: { apiRootDomain: 'zentaro.example' },
      multiRetailers: { is: false },
    },
    build: { release: '1.0.0', git_commit: '0'.repeat(40) },
  },
});

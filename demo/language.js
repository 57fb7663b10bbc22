// What the retailer has written in one language only, the back end gives in that of this page. It learns it here.
{
  const page = document.documentElement;
  const { isBilingual } = document.currentScript.dataset;
  const cultures = { 1: 'he', 2: 'en', 3: 'es', 4: 'ru', 5: 'fr', 6: 'ar' };
  let told;
  const tell = culture => {
    told = culture;
    // Two sample shops of one machine share their cookies.
    document.cookie = `language${location.port}=${culture}; path=/; SameSite=Lax`;
  };
  /** Not while the shopper is being asked something, which would be lost. */
  const reload = () => (document.querySelector('qv-dialog-container') ? setTimeout(reload, 200) : location.reload());
  tell(cultures[localStorage.getItem('zentaroLanguageId')] ?? page.lang);
  new MutationObserver(() => {
    if (page.lang === told) return;
    tell(page.lang);
    // What the page already has is in the former one.
    if (isBilingual === 'true') reload();
  }).observe(page, { attributeFilter: ['lang'] });
}

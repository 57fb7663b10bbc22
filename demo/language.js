// Stores the language of the page in a cookie. The back end needs it to translate texts that its data contains in one
// language only.
{
  const page = document.documentElement;
  const { isBilingual } = document.currentScript.dataset;
  const cultures = { 1: 'he', 2: 'en', 3: 'es', 4: 'ru', 5: 'fr', 6: 'ar' };
  let told;
  const tell = culture => {
    told = culture;
    // The port is part of the name, because both sample shops run on one machine and share their cookies.
    document.cookie = `language${location.port}=${culture}; path=/; SameSite=Lax`;
  };
  /** Reloads the page, but waits until no dialog is open, because a reload would close it. */
  const reload = () => (document.querySelector('qv-dialog-container') ? setTimeout(reload, 200) : location.reload());
  // Browsers change `page.lang`, too, when they translate the page.
  const chosen = () => cultures[localStorage.getItem('zentaroLanguageId')] ?? page.lang;
  tell(chosen());
  new MutationObserver(() => {
    if (chosen() === told) return;
    tell(chosen());
    // The page still contains texts in the previous language.
    if (isBilingual === 'true') reload();
  }).observe(page, { attributeFilter: ['lang'] });
}

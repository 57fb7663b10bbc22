// Stands in for the retailer's tag manager and for the widget that learns what shoppers like. What they are told shows
// in the browser's console.
(() => {
  const say = (...details) => console.info('%canalytics', 'color: #1a66c2; font-weight: bold', ...details);
  const [, kind] = /[?&](id|c)=/.exec(document.currentScript.src) ?? [];

  if (kind === 'id') {
    const tell = entry => {
      if (entry.event) say(entry.event, entry);
    };
    const queue = window.dataLayer;
    const { push } = queue;
    queue.forEach(tell);
    queue.push = (...entries) => {
      entries.forEach(tell);
      return push.apply(queue, entries);
    };
    // The record of the page that other tools read.
    const record = { siteInfo: {}, page: { category: {}, pageInfo: {} }, user: [{ profile: [{ profileInfo: {} }] }] };
    Object.defineProperty(record, 'event', {
      set: events => (events.push = event => say('page', { ...record, event })),
    });
    window.digitalData = record;
  }

  if (kind === 'c') {
    const waiting = window.predictlApi?.or ?? [];
    const named =
      name =>
      (...details) =>
        say(name, ...details);
    const events = { sendEvent: say, conversion: named('conversion'), addToWishlist: named('addToWishlist') };
    const widget = Object.assign(call => call(), { events });
    for (const name of ['setCustomerData', 'setProducts', 'setCategories']) widget[name] = named(name);
    window.predictlApi = widget;
    waiting.forEach(call => call());
  }
})();

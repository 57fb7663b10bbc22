// Stands in for the retailer's tag manager, and for the widget that learns what shoppers like. Prints on the browser's
// console what the app sends to them.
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
    // The app describes each screen in this record, for the retailer's own tags. Prints it when the app adds an event.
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

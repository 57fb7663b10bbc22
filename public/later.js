// A worker that loads the files listed by the build into the browser's cache, without taking time from the page.
const PAUSE_BEFORE_OTHERS_MS = 8000;

const LONGEST_PAUSE_MS = 32_000;

const pause = ms => new Promise(resolve => setTimeout(resolve, ms));

/**
 * Loads the files one after the other. Reads each response to its end, because otherwise the browser doesn't cache it.
 * Requests the files that have failed again, for up to a minute.
 */
async function cacheFiles(files) {
  for (let ms = 1000; files.length; ms *= 2) {
    const missing = [];
    for (const file of files) {
      await fetch(file, { priority: 'low' })
        .then(response => response.blob())
        .catch(() => missing.push(file));
    }
    if (!missing.length || ms > LONGEST_PAUSE_MS) return;
    await pause(ms);
    files = missing;
  }
}

async function cacheAll() {
  const { likely, others } = await (await fetch('later.json', { cache: 'no-cache' })).json();
  await cacheFiles(likely);
  // A shopper who has just opened the shop looks around first, and needs the connection for that.
  await pause(PAUSE_BEFORE_OTHERS_MS);
  await cacheFiles(others);
}

cacheAll()
  .catch(() => undefined)
  .then(close);

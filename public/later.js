// A worker: puts the files that the build lists into the browser's cache, while the page has its processor to itself.
const LOOKED_AROUND_MS = 8000;

const LONGEST_PAUSE_MS = 32_000;

const pause = ms => new Promise(resolve => setTimeout(resolve, ms));

/** An answer is kept once it was read to its end. What a bad connection leaves out is asked for again, up to a minute. */
async function keep(files) {
  for (let ms = 1000; files.length; ms *= 2) {
    const missing = [];
    for (const file of files) {
      await fetch(file, { priority: 'low' })
        .then(answer => answer.blob())
        .catch(() => missing.push(file));
    }
    if (!missing.length || ms > LONGEST_PAUSE_MS) return;
    await pause(ms);
    files = missing;
  }
}

async function keepAll() {
  const { likely, others } = await (await fetch('later.json', { cache: 'no-cache' })).json();
  await keep(likely);
  // Who has only just come looks around first.
  await pause(LOOKED_AROUND_MS);
  await keep(others);
}

keepAll()
  .catch(() => undefined)
  .then(close);

// A worker: puts the files that the build lists into the browser's cache, while the page has its processor to itself.
const LOOKED_AROUND_MS = 8000;

/** An answer is kept once it was read to its end. What can't be fetched now is fetched when it is first used. */
async function keep(files) {
  for (const file of files) {
    await fetch(file, { priority: 'low' })
      .then(answer => answer.blob())
      .catch(() => undefined);
  }
}

async function keepAll() {
  const { likely, others } = await (await fetch('later.json', { cache: 'no-cache' })).json();
  await keep(likely);
  // Who has only just come looks around first.
  await new Promise(resolve => setTimeout(resolve, LOOKED_AROUND_MS));
  await keep(others);
}

keepAll()
  .catch(() => undefined)
  .then(close);

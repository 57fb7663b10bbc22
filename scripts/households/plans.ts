/** Returns the names of acts that a shopper does in this order. Sometimes another act is inserted at random. */
export function makeRandomPlan(random: () => number): string[] {
  const pickRandom = <T>(list: T[]) => list[Math.floor(random() * list.length)];
  // Drawn once per call, so each plan that uses it gets the same act.
  const meanwhile = pickRandom(['wait', 'add', 'more']);
  // Builds all five plans although only one is returned, so the number of draws up to the choice
  // is fixed. Adding or removing a draw here changes what a given seed produces afterwards.
  const plans: Record<string, string[]> = {
    shops: ['add', pickRandom(['add', 'more']), 'on', 'on', 'on', 'on'],
    changes: [
      ...['edit', 'wait', 'wait', pickRandom(['add', 'more', 'less'])],
      ...pickRandom([['on', 'on', 'on'], ['on', 'on', 'on'], ['move', 'on', 'on'], ['leave']]),
    ],
    looks: pickRandom([
      ['pickup', meanwhile, pickRandom(['wait', 'on']), 'delivery'],
      ['express', meanwhile, pickRandom(['wait', 'on']), 'scheduled'],
      ['branch', meanwhile, 'home'],
      ['store', 'on', 'on', 'on', 'on', 'on', 'home'],
    ]),
    others: [pickRandom(['clear', 'cancel', 'reload', 'relog', 'offline', 'less', 'kill', 'sleep'])],
    leaves: pickRandom([
      ['renew', meanwhile, 'delivery'],
      ['borrow', meanwhile, 'delivery'],
      [...pickRandom([[], ['offline']]), pickRandom(['shut', 'expire', 'lend'])],
    ]),
  };
  const often = ['shops', 'changes', 'looks', 'others', 'leaves'];
  // Of these 12 entries, `shops` and `changes` have 3 each (25%), and the others 2 each (about
  // 17%).
  const kinds = [...often, ...often, 'shops', 'changes'];
  // An inserted act comes before the planned one, which is kept: `edit, wait` may become `edit,
  // reload, wait`. A plan of six acts gets at least one insertion in about 31% of cases.
  return plans[pickRandom(kinds)].flatMap(act =>
    random() < 0.06 ? [pickRandom(['back', 'reload', 'offline']), act] : act,
  );
}

/** Returns the names of acts that a shopper does in this order. Sometimes another act is inserted at random. */
export function makePlan(random: () => number): string[] {
  const pick = <T>(list: T[]) => list[Math.floor(random() * list.length)];
  const meanwhile = pick(['wait', 'add', 'more']);
  const plans: Record<string, string[]> = {
    shops: ['add', pick(['add', 'more']), 'on', 'on', 'on', 'on'],
    changes: [
      ...['edit', 'wait', 'wait', pick(['add', 'more', 'less'])],
      ...pick([['on', 'on', 'on'], ['on', 'on', 'on'], ['move', 'on', 'on'], ['leave']]),
    ],
    looks: pick([
      ['pickup', meanwhile, pick(['wait', 'on']), 'delivery'],
      ['express', meanwhile, pick(['wait', 'on']), 'scheduled'],
      ['branch', meanwhile, 'home'],
      ['store', 'on', 'on', 'on', 'on', 'on', 'home'],
    ]),
    others: [pick(['clear', 'cancel', 'reload', 'relog', 'offline', 'less', 'kill', 'sleep'])],
    leaves: pick([
      ['renew', meanwhile, 'delivery'],
      ['borrow', meanwhile, 'delivery'],
      [...pick([[], ['offline']]), pick(['shut', 'expire', 'lend'])],
    ]),
  };
  const often = ['shops', 'changes', 'looks', 'others', 'leaves'];
  const kinds = [...often, ...often, 'shops', 'changes'];
  return plans[pick(kinds)].flatMap(act => (random() < 0.06 ? [pick(['back', 'reload', 'offline']), act] : act));
}

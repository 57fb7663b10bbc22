/**
 * Lets one shopper shop on two devices at once, sometimes in a second tab besides, as households do: they fill the cart,
 * order, change placed orders, move them or give that up, cancel, log out and in, also on a new device, lend theirs to the
 * neighbour, reload, lose the network, and answer each dialog one way or another. Meanwhile they look at a tablet on which
 * they have chosen another branch. Whatever they do, nobody gets another order than was shown when its button was pressed,
 * nothing vanishes, and nothing comes into another person's cart:
 *
 *     npm run households -- [--walks 4] [--steps 30] [--seed N] [--net good,slow,faulty] [--show] [--notes FOLDER]
 *         [--acts more,sleep,kill] [--play "phone edit, laptop more"]
 *
 * Each walk has a back end of its own; `npm run build` comes first. A walk repeats with its seed as far as timing lets
 * it, and ends with its first faults, as others may follow from them. The notes of a faulty walk are its steps and
 * requests, and pictures of what was open in the end. `--acts` leaves the choice among these, by their names in
 * `hand.ts` and `detours.ts`; `--play` leaves none.
 */
import { parseArgs } from 'node:util';
import { type Net, Walk } from './walk.ts';

const AT_ONCE = 3;

const { values } = parseArgs({
  options: {
    walks: { type: 'string', default: '4' },
    steps: { type: 'string', default: '30' },
    seed: { type: 'string' },
    net: { type: 'string', default: 'good,slow,faulty' },
    show: { type: 'boolean', default: false },
    notes: { type: 'string' },
    acts: { type: 'string' },
    play: { type: 'string' },
  },
});
const [walks, steps] = [Number(values.walks), Number(values.steps)];
const first = Number(values.seed ?? Math.floor(Math.random() * 1e6));
const { notes, show } = values;
const [acts, play] = [values.acts, values.play].map(list => list?.split(','));
const nets = values.net.split(',') as Net[];
const seeds = Array.from({ length: walks }, (_, at) => first + at);

let faults = 0;
await Promise.all(
  seeds.slice(0, AT_ONCE).map(async () => {
    for (let seed = seeds.shift(); seed !== undefined; seed = seeds.shift()) {
      const net = nets[seed % nets.length];
      const walk = await Walk.begin({ seed, net, show, notes, acts, play });
      const found = await walk.run(steps);
      faults += found;
    }
  }),
);
console.log(`\n${walks} walks of ${steps} steps from seed ${first}: ${faults} faults`);
process.exitCode = faults ? 1 : 0;

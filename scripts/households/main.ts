/**
 * Simulates households: one shopper uses two devices at once, and sometimes a second tab. At random they fill the cart,
 * place, edit, move and cancel orders, log out and in, replace a device, lend one to the neighbour, reload, lose the
 * network, and answer dialogs. Now and then they look at a tablet on which another branch is chosen. The script reports
 * a fault if an order differs from what was shown when its button was tapped, if products get lost, or if they get into
 * another person's cart:
 *
 *     npm run households -- [--walks 4] [--steps 30] [--seed N] [--net good,slow,faulty] [--show] [--notes FOLDER]
 *         [--acts more,sleep,kill] [--play "phone edit, laptop more"]
 *
 * Run `npm run build` first. A walk is one such simulation, with a back end of its own. The same seed repeats a walk,
 * as far as the timing allows. A walk ends with its first faults, because they may cause others. `--notes` stores the
 * steps and requests of walks with faults, and screenshots. `--acts` limits the random choice to the given acts;
 * `hand.ts` and `detours.ts` list their names. `--play` does exactly the given acts, in their order.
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
      const walk = await Walk.start({ seed, net, show, notes, acts, play });
      const found = await walk.runAndCountFaults(steps);
      faults += found;
    }
  }),
);
console.log(`\n${walks} walks of ${steps} steps from seed ${first}: ${faults} faults`);
process.exitCode = faults ? 1 : 0;

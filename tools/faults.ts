/**
 * Tries to lose an edit of the cart, and to lose the way into the account. One shopper edits one cart on two phones
 * while hosts are killed, requests and answers get lost, come late or come twice, and stores are full; at the end
 * every stored edit must have counted once and all carts must be the same. Another one walks all roads of signing in
 * under the same conditions; at the end it must work, without open sessions that were left or not taken. A third one
 * orders again and again; at the end every order must exist once and be known to her. Two more write to the support
 * from one phone; at the end every message must have arrived once, from whoever has written it. And two order boards,
 * with files that come in pieces; at the end every board must have been ordered once, with its whole file. Another
 * phone tells two shoppers of their orders: no notice may be shown twice, or to the other one. One fetches a new
 * version of the application: only the very package may be handed over, and nothing that had come is asked for again.
 * And one shopper makes one account of two; at the end they are one or as they were, with carts and drafts, and both
 * can be changed.
 *
 *   npm run test:faults                                              everything: many simulated histories, many real kills
 *   npm run test:faults -- --histories 5000 --kills 50 --walks 500 --orders 100   less of it
 *   npm run test:faults -- --seed 4711 [--outcomes 01,1]             one history again, told step by step
 *   npm run test:faults -- --walk 4711                               the same for a walk
 *   npm run test:faults -- --order 4711                              the same for orders
 *   npm run test:faults -- --message 4711                            the same for messages
 *   npm run test:faults -- --request 4711                            the same for boards
 *   npm run test:faults -- --push 4711                               the same for notices of orders
 *   npm run test:faults -- --update 4711                             the same for a new version
 *   npm run test:faults -- --merge 4711                              the same for two accounts
 */
import { once } from 'node:events';
import { availableParallelism } from 'node:os';
import { parseArgs } from 'node:util';
import { Worker } from 'node:worker_threads';
import type { FaultKind } from './faults/ledger.ts';
import { Runner } from './faults/runner.ts';
import type { Report, SeedFault, Task } from './faults/worker.ts';

const { values } = parseArgs({
  options: {
    histories: { type: 'string', default: '100000' },
    kills: { type: 'string', default: '2000' },
    walks: { type: 'string', default: '20000' },
    orders: { type: 'string', default: '10000' },
    messages: { type: 'string', default: '20000' },
    requests: { type: 'string', default: '10000' },
    pushes: { type: 'string', default: '20000' },
    updates: { type: 'string', default: '10000' },
    merges: { type: 'string', default: '100000' },
    from: { type: 'string', default: '1' },
    seed: { type: 'string' },
    walk: { type: 'string' },
    order: { type: 'string' },
    message: { type: 'string' },
    request: { type: 'string' },
    push: { type: 'string' },
    update: { type: 'string' },
    merge: { type: 'string' },
    outcomes: { type: 'string' },
  },
});
const faults: SeedFault[] = [];
/** More would tell nothing new. */
const mostFaults = 100;
const number = new Intl.NumberFormat('en');

const replay = (['seed', 'walk', 'order', 'message', 'request', 'push', 'update', 'merge'] as const).find(
  (name) => values[name] !== undefined,
);
if (replay === undefined) {
  const began = performance.now();
  const simulated = await spread('simulated', 100, ({ histories }) => histories < Number(values.histories));
  const real = await spread('real', 2, ({ kills }) => kills < Number(values.kills));
  const walked = await spread('walk', 100, ({ histories }) => histories < Number(values.walks));
  const ordered = await spread('order', 50, ({ edits }) => edits < Number(values.orders));
  const orderedForReal = await spread('real order', 2, ({ kills }) => kills < Number(values.kills) / 4);
  const written = await spread('message', 50, ({ edits }) => edits < Number(values.messages));
  const told = await spread('push', 50, ({ edits }) => edits < Number(values.pushes));
  const asked = await spread('request', 50, ({ edits }) => edits < Number(values.requests));
  const updated = await spread('update', 50, ({ histories }) => histories < Number(values.updates));
  const merged = await spread('merge', 100, ({ histories }) => histories < Number(values.merges));
  const count = (kind: FaultKind) => faults.filter((fault) => fault.kind === kind).length;
  for (const { seed, outcomes, replay, kind, text } of faults
    .toSorted((a, b) => a.seed - b.seed)
    .slice(0, 20)) {
    const again = `--${replay} ${seed}${outcomes ? ` --outcomes ${outcomes}` : ''}`;
    console.log(`${kind}: ${text}\n  npm run test:faults -- ${again}`);
  }
  console.log(
    `${number.format(simulated.histories)} simulated histories with ${number.format(simulated.edits)} edits, ` +
      `${number.format(real.kills)} kills of a real host in ${number.format(real.histories)} more, ` +
      `${number.format(walked.histories)} walks with ${number.format(walked.kills)} kills, ` +
      `${number.format(ordered.edits)} orders with ${number.format(ordered.kills)} kills, ` +
      `${number.format(orderedForReal.kills)} of a real host in ${number.format(orderedForReal.edits)} more, ` +
      `${number.format(written.edits)} messages with ${number.format(written.kills)} kills, ` +
      `${number.format(told.edits)} notices of orders with ${number.format(told.kills)} kills, ` +
      `${number.format(asked.edits)} boards with ${number.format(asked.kills)} kills, ` +
      `${number.format(updated.edits)} new versions with ${number.format(updated.kills)} kills, ` +
      `${number.format(merged.histories)} histories of two accounts with ${number.format(merged.edits)} merges and ${number.format(merged.kills)} kills, ` +
      `${Math.round((performance.now() - began) / 1000)} s`,
  );
  console.log(
    `${count('lost')} lost, ${count('doubled')} doubled, ${count('apart')} apart, ${count('forgotten')} forgotten, ${count('stuck')} stuck, ${count('broken')} broken`,
  );
} else {
  const runner = new Runner();
  const outcomes = values.outcomes?.split(',');
  const seed = Number(values[replay]);
  const runs = {
    seed: () => runner.simulate(seed, { outcomes, tell: console.log }),
    walk: () => runner.walk(seed, console.log),
    order: () => runner.order(seed, { outcomes, tell: console.log }),
    message: () => runner.message(seed, console.log),
    request: () => runner.request(seed, console.log),
    push: () => runner.push(seed, console.log),
    update: () => runner.update(seed, console.log),
    merge: () => runner.merge(seed, console.log),
  };
  const { fault } = await runs[replay]();
  if (fault) faults.push({ ...fault, seed, outcomes, replay });
  else console.log('Nothing is lost');
  await runner.close();
}
process.exitCode = faults.length > 0 ? 1 : 0;

/** Gives pieces of the work to all cores as long as more is wanted; seeds rise from the first one. */
async function spread(
  kind: Task['kind'],
  count: number,
  isWanted: (sum: Report) => boolean,
): Promise<Report> {
  let sum: Report = { histories: 0, kills: 0, edits: 0, faults: [] };
  let given = 0;
  await Promise.all(
    Array.from({ length: availableParallelism() }, async () => {
      const worker = new Worker(new URL('faults/worker.ts', import.meta.url));
      while (isWanted({ ...sum, histories: given }) && faults.length < mostFaults) {
        const from = Number(values.from) + given;
        given += count;
        worker.postMessage({ kind, from, count } satisfies Task);
        const [report] = (await once(worker, 'message')) as [Report];
        faults.push(...report.faults);
        sum = {
          histories: sum.histories + report.histories,
          kills: sum.kills + report.kills,
          edits: sum.edits + report.edits,
          faults,
        };
      }
      worker.postMessage('end');
    }),
  );
  return sum;
}

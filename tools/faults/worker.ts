import { parentPort } from 'node:worker_threads';
import type { HistoryEnd } from './history.ts';
import type { FoundFault } from './ledger.ts';
import { Runner } from './runner.ts';

export interface Task {
  /**
   * One cart on two phones, a walk along the roads of signing in, a shopper who orders again and again, two who write
   * to the support, two who order boards, two whom one phone tells of their orders, one who makes one account of two, or a phone that fetches a new
   * version of the application. The real ones have hosts that are really killed.
   */
  readonly kind:
    | 'simulated'
    | 'real'
    | 'walk'
    | 'order'
    | 'real order'
    | 'message'
    | 'request'
    | 'push'
    | 'merge'
    | 'update';
  readonly from: number;
  readonly count: number;
}

export interface Report {
  readonly histories: number;
  readonly kills: number;
  readonly edits: number;
  readonly faults: readonly SeedFault[];
}

export interface SeedFault extends FoundFault {
  readonly seed: number;
  /** Only where the kills were real: what else a replay must know. */
  readonly outcomes: readonly string[] | undefined;
  /** The option that runs it again. */
  readonly replay: 'seed' | 'walk' | 'order' | 'message' | 'request' | 'push' | 'merge' | 'update';
}

// What goes wrong here goes wrong on purpose.
console.debug = () => undefined;
const runner = new Runner();
const runs: Readonly<Record<Task['kind'], (seed: number) => Promise<HistoryEnd>>> = {
  simulated: (seed) => runner.simulate(seed),
  real: (seed) => runner.run(seed),
  walk: (seed) => runner.walk(seed),
  order: (seed) => runner.order(seed),
  'real order': (seed) => runner.orderForReal(seed),
  message: (seed) => runner.message(seed),
  request: (seed) => runner.request(seed),
  push: (seed) => runner.push(seed),
  merge: (seed) => runner.merge(seed),
  update: (seed) => runner.update(seed),
};
const replays: Readonly<Record<Task['kind'], SeedFault['replay']>> = {
  simulated: 'seed',
  real: 'seed',
  walk: 'walk',
  order: 'order',
  'real order': 'order',
  message: 'message',
  request: 'request',
  push: 'push',
  merge: 'merge',
  update: 'update',
};
let broken: unknown;
process.on('uncaughtException', (error) => {
  broken ??= error;
});

parentPort?.on('message', async (task: Task | 'end') => {
  if (task === 'end') {
    await runner.close();
    parentPort?.close();
  } else parentPort?.postMessage(await work(task));
});

async function work({ kind, from, count }: Task): Promise<Report> {
  let kills = 0;
  let edits = 0;
  const faults: SeedFault[] = [];
  for (let seed = from; seed < from + count; seed++) {
    broken = undefined;
    const end = await runs[kind](seed).catch((error) => {
      broken = error;
    });
    kills += end?.kills ?? 0;
    edits += end?.edits ?? 0;
    const fault = broken ? ({ kind: 'broken', text: String(broken) } as const) : end?.fault;
    if (fault)
      faults.push({
        ...fault,
        seed,
        outcomes: kind.startsWith('real') ? end?.outcomes : undefined,
        replay: replays[kind],
      });
  }
  return { histories: count, kills, edits, faults };
}

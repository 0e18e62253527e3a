import { parentPort } from 'node:worker_threads';
import type { FoundFault } from './ledger.ts';
import { Runner } from './runner.ts';

export interface Task {
  /** With real hosts, or without any process. */
  readonly real: boolean;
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
}

const runner = new Runner();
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

async function work({ real, from, count }: Task): Promise<Report> {
  let kills = 0;
  let edits = 0;
  const faults: SeedFault[] = [];
  for (let seed = from; seed < from + count; seed++) {
    broken = undefined;
    const end = await (real ? runner.run(seed) : runner.simulate(seed)).catch((error) => {
      broken = error;
    });
    kills += end?.kills ?? 0;
    edits += end?.edits ?? 0;
    const fault = broken ? ({ kind: 'broken', text: String(broken) } as const) : end?.fault;
    if (fault) faults.push({ ...fault, seed, outcomes: real ? end?.outcomes : undefined });
  }
  return { histories: count, kills, edits, faults };
}

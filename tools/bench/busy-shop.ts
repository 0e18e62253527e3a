import { startBuiltApplication } from './_built-application.ts';
import { UntouchedApplication } from './_untouched-application.ts';
import type { Benchmark, Figure } from './benchmark.ts';

/** What an open application costs in an hour in which nobody touches it and the shop sells a piece every 20 seconds. */
async function run(): Promise<readonly Figure[]> {
  const figures: Figure[] = [];
  for (const products of [2000, 20_000]) {
    await using application = await startBuiltApplication({}, { products });
    const untouched = await UntouchedApplication.open(application);
    const megabytes = (await untouched.costOf(60)) / 1e6;
    figures.push({ name: `busy-shop-${products}-megabytes`, value: megabytes, goal: 2 });
    if (process.env.BENCH_DETAILS) console.log(application.line.traffic);
  }
  return figures;
}

export default { name: 'busy-shop', run } satisfies Benchmark;

import { startBuiltApplication } from './_built-application.ts';
import { UntouchedApplication } from './_untouched-application.ts';
import type { Benchmark, Figure } from './benchmark.ts';

/**
 * The larger the catalog, the rarer it is read again. Within so many hours each is due once; at their end the phone's copy
 * is older than `oldest` only if that reading has failed.
 */
const spans = [
  { products: 2000, hours: 1, oldest: 0.6 },
  { products: 20_000, hours: 5, oldest: 4.8 },
] as const;

/** What an hour costs in which nobody touches the open application and the shop sells a piece every 20 seconds. */
async function run(): Promise<readonly Figure[]> {
  const figures: Figure[] = [];
  for (const { products, hours, oldest } of spans) {
    await using application = await startBuiltApplication({}, { products });
    const untouched = await UntouchedApplication.open(application);
    const megabytes = (await untouched.costOf(hours * 60)) / hours / 1e6;
    figures.push({ name: `busy-shop-${products}-megabytes`, value: megabytes, goal: 2 });
    const age = await untouched.catalogAge();
    figures.push({ name: `busy-shop-${products}-offline-catalog-hours`, value: age, goal: oldest });
    if (process.env.BENCH_DETAILS) console.log(application.line.traffic);
  }
  return figures;
}

export default { name: 'busy-shop', run } satisfies Benchmark;

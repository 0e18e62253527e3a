import { startBuiltApplication } from './_built-application.ts';
import { UntouchedApplication } from './_untouched-application.ts';
import type { Benchmark, Figure } from './benchmark.ts';

/** The larger the catalog, the rarer it is read again. Within so many hours each is due once. */
const spans = [
  { products: 2000, hours: 1 },
  { products: 20_000, hours: 5 },
] as const;
/** Longer than the longest wait for a shop that changes while it is read. */
const quietMinutes = 20;

/**
 * What an hour costs in which nobody touches the open application and the shop sells a piece every 20 seconds, and how old
 * the phone's copy of the catalog is once the shop was quiet for a while.
 */
async function run(): Promise<readonly Figure[]> {
  const figures: Figure[] = [];
  for (const { products, hours } of spans) {
    await using application = await startBuiltApplication({}, { products });
    const untouched = await UntouchedApplication.open(application);
    const megabytes = (await untouched.costOf(hours * 60)) / hours / 1e6;
    figures.push({ name: `busy-shop-${products}-megabytes`, value: megabytes, goal: 2 });
    await untouched.pass(quietMinutes);
    const age = await untouched.catalogAge();
    figures.push({ name: `busy-shop-${products}-offline-catalog-hours`, value: age, goal: 0.6 });
    if (process.env.BENCH_DETAILS) console.log(application.line.traffic);
  }
  return figures;
}

export default { name: 'busy-shop', run } satisfies Benchmark;

/** Runs the project's benchmarks, all or those that are named, and prints each figure beside its goal. */
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Benchmark } from './bench/benchmark.ts';

const folder = join(import.meta.dirname, 'bench');
const asked = process.argv.slice(2);

for (const file of (await readdir(folder)).sort()) {
  if (!file.endsWith('.ts') || file === 'benchmark.ts' || file.startsWith('_')) continue;
  const { default: benchmark } = (await import(join(folder, file))) as { default: Benchmark };
  if (asked.length > 0 && !asked.includes(benchmark.name)) continue;
  for (const figure of await benchmark.run()) {
    console.log(`${figure.name} ${Number(figure.value.toPrecision(3))} goal ${figure.goal}`);
  }
}
process.exit(0);

/** Runs the project's benchmarks, all or those that are named, and prints each figure beside its goal. */
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Benchmark } from './bench/benchmark.ts';

const folder = join(import.meta.dirname, 'bench');
const asked = process.argv.slice(2);

/**
 * Helpers that start with an underscore, and the module of the shared type, aren't benchmarks.
 */
const files = (await readdir(folder)).filter((file) => /^[a-z].*\.ts$/.test(file) && file !== 'benchmark.ts');
const names = files.map((file) => file.slice(0, -3)).sort();
/**
 * Checked before anything runs, so a misspelt name can't end a run halfway.
 */
const unknown = asked.filter((name) => !names.includes(name));
if (unknown.length > 0) {
  console.error(`There is no ${unknown.join(', ')}. What can be measured: ${names.join(', ')}`);
  process.exit(1);
}

// Runs in alphabetical order whatever the order asked for, and a name given twice runs once.
for (const name of asked.length > 0 ? names.filter((name) => asked.includes(name)) : names) {
  const { default: benchmark } = (await import(join(folder, `${name}.ts`))) as { default: Benchmark };
  for (const figure of await benchmark.run()) {
    // Three significant digits; Number turns the 1.23e+3 of 1234 into 1230.
    console.log(`${figure.name} ${Number(figure.value.toPrecision(3))} goal ${figure.goal}`);
  }
}
process.exit(0);

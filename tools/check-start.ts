/**
 * Keeps the start light: starts the finished application as a shopper does, and weighs the JavaScript that is asked
 * for until the first product tile is there. No feature may come along that the home page does not show.
 */
import { basename, relative, resolve } from 'node:path';
import { gzipSync } from 'node:zlib';
import type { Plugin } from 'vite';
import { startBuiltApplication } from './bench/_built-application.ts';
import { startHome, touchFirstTile } from './bench/_home-start.ts';

const mostKilobytes = 110;
/** The parts of the application that the home page draws from, besides what all pages share. */
const homeParts = new Set([
  'app-state/application',
  'app-state/catalog',
  'app-state/collections',
  'data/images',
  'features/keyboard',
  'features/links',
  'features/product-actions',
  'features/product-models',
  'features/sign-in',
  'features/stories',
  'features/updates',
  'screens/root',
  'screens/store',
]);

interface BuiltModule {
  readonly file: string;
  readonly chunk: string;
  readonly bytes: number;
  /** From the entry to the module, each imported by the one before. */
  readonly way: readonly string[];
}

const root = resolve(import.meta.dirname, '..');
const modules: BuiltModule[] = [];
const chunkSizes = new Map<string, number>();

/** Notes of what the build has made its scripts. */
const weigh: Plugin = {
  name: 'weigh',
  writeBundle(_, bundle) {
    const ways = new Map<string, readonly string[]>();
    const entry = resolve(root, 'app/main.tsx');
    ways.set(entry, [relative(root, entry)]);
    /** Finds what can be reached from the given modules without fetching anything more; gives what can be fetched. */
    const follow = (from: readonly string[]): readonly string[] => {
      const fetched = new Set<string>();
      const queue = [...from];
      const reach = (next: string, by: string) => {
        if (!ways.has(next)) ways.set(next, [...(ways.get(by) ?? []), relative(root, next)]);
      };
      for (const id of queue) {
        const { importedIds = [], dynamicallyImportedIds = [] } = this.getModuleInfo(id) ?? {};
        for (const next of importedIds.filter((next) => !ways.has(next))) {
          reach(next, id);
          queue.push(next);
        }
        dynamicallyImportedIds.forEach((next) => void fetched.add(`${next}\n${id}`));
      }
      const later: string[] = [];
      for (const pair of fetched) {
        const [next = '', by = ''] = pair.split('\n');
        if (ways.has(next)) continue;
        reach(next, by);
        later.push(next);
      }
      return later;
    };
    for (let step: readonly string[] = [entry]; step.length > 0; ) step = follow(step);
    for (const chunk of Object.values(bundle)) {
      if (chunk.type !== 'chunk') continue;
      chunkSizes.set(basename(chunk.fileName), gzipSync(chunk.code).length);
      for (const [id, { code }] of Object.entries(chunk.modules)) {
        const bytes = gzipSync(code ?? '').length;
        modules.push({
          file: relative(root, id),
          chunk: basename(chunk.fileName),
          bytes,
          way: ways.get(id) ?? [],
        });
      }
    }
  },
};

await using application = await startBuiltApplication({ plugins: [weigh] });
const { browser, address, host } = application;
const first = await browser.newPage();
await first.goto(address);
// What the next start draws from is kept by now.
const patience = AbortSignal.timeout(60_000);
while (host.stores.storedText('bootstrap') === null) {
  patience.throwIfAborted();
  await new Promise((wait) => setTimeout(wait, 100));
}
await first.close();
const { scripts } = await startHome(browser, address, 1);
// A touch that comes before the application is whole is not lost.
await touchFirstTile(browser, address);

const asked = new Set(scripts.map((script) => basename(script)));
const kilobytes = [...asked].reduce((sum, name) => sum + (chunkSizes.get(name) ?? 0), 0) / 1000;
const early = modules.filter(({ chunk }) => asked.has(chunk));
const strangers = early.filter(({ file }) => {
  const part = /^app\/((?:app-state|data|features|screens)\/[^/]+)\//.exec(file)?.[1];
  return part !== undefined && !homeParts.has(part);
});
const tell = (list: readonly BuiltModule[]) =>
  list
    .toSorted((a, b) => b.bytes - a.bytes)
    .slice(0, 15)
    .map(({ bytes, way }) => `${(bytes / 1000).toFixed(1).padStart(6)}  ${way.slice(-4).join(' → ')}`)
    .join('\n');

if (strangers.length > 0) {
  console.error(
    `These modules are of parts that the home page does not show, and come before its first tile.\nFetch them when they are first used (lazyScreen, or import() where it is needed):\n${tell(strangers)}`,
  );
  process.exitCode = 1;
}
if (kilobytes > mostKilobytes) {
  console.error(
    `The first tile waits for ${kilobytes.toFixed(1)} KB of JavaScript; ${mostKilobytes} are allowed. What weighs most:\n${tell(early)}`,
  );
  process.exitCode = 1;
}
if (process.argv.includes('--tell')) console.log(`${kilobytes.toFixed(1)} KB\n${tell(early)}`);

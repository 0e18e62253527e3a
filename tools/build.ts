/**
 * `npm run build` makes the finished application in `dist/`, unless what lies there was made from these very sources.
 * Where two begin at once, one waits for the other.
 */
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join, relative, resolve, sep } from 'node:path';
import { takeLock } from '../host/folder-lock.ts';

const root = resolve(import.meta.dirname, '..');
const madeFrom = [
  'app',
  'tools',
  'index.html',
  'catalog-refresh.html',
  'background-messages.html',
  'vite.config.ts',
  'package-lock.json',
];
/** Tests, and the tools in folders of their own. */
const apart = /\.test\.|\.testing\.|^tools\/.+\//;
/** Goes with the build when the next one begins: what was broken off has none. */
const stamp = join(root, 'dist', 'made-from.txt');
const longestWaitMs = 600_000;

const lock = join(root, 'node_modules', '.build-lock');
let letGo: ReturnType<typeof takeLock>;
let obstacle: unknown;
try {
  letGo = takeLock(lock);
  if (!letGo) {
    console.log('Another command builds the application: waiting for it…');
    letGo = takeLock(lock, longestWaitMs);
  }
} catch (error) {
  obstacle = error; // who may only read these files takes the build that is there
}
try {
  // Taken before the build: what changes meanwhile is for the next one.
  const sources = digestOfSources();
  if (readStamp() !== sources) {
    if (obstacle) throw new Error('Only the owner of these files can build them', { cause: obstacle });
    console.log('Building the application…');
    const { build } = await import('vite');
    await build({ root, logLevel: 'warn' });
    writeFileSync(stamp, sources);
  }
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  console.error('The application could not be built');
  process.exitCode = 1;
} finally {
  letGo?.();
}

function digestOfSources(): string {
  const hash = createHash('sha256');
  for (const file of madeFrom.flatMap(filesIn).filter((file) => !apart.test(file))) {
    hash.update(`${file}\n`).update(
      createHash('sha256')
        .update(readFileSync(join(root, file)))
        .digest(),
    );
  }
  return hash.digest('hex');
}

function filesIn(name: string): readonly string[] {
  const path = join(root, name);
  if (statSync(path).isFile()) return [name];
  return readdirSync(path, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => relative(root, join(entry.parentPath, entry.name)).replaceAll(sep, '/'))
    .sort();
}

function readStamp(): string | undefined {
  try {
    return readFileSync(stamp, 'utf8');
  } catch {
    return undefined; // there is no finished build
  }
}

/**
 * Keeps the house walkable: logic never imports React or a view, imports go down the table, features don't need
 * each other in a circle, and the application never uses what only tests may.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, resolve } from 'node:path';

/** From the lowest to the highest; a file imports only from its own row and from those before it. */
const rows = [
  'base',
  'platform',
  'toolkit',
  'toolkit views',
  'domain',
  'data',
  'design',
  'features',
  'app-state',
  // What a page does without drawing it
  'feature pages',
  'screens',
  'design views',
  'app-state views',
  'feature views',
  'screens views',
  'entries',
] as const;
type Row = (typeof rows)[number];

const root = resolve(import.meta.dirname, '..');
const app = join(root, 'app');

/** Where a file stands. A feature's logic lies at the top of its folder, its pages and their state in `view/`. */
function rowOf(file: string): Row {
  const [folder = '', , inside] = relative(app, file).split('/');
  // The entries beside the folders, and the showcase of controls, which is an entry too.
  if (folder.includes('.') || folder === 'showcase') return 'entries';
  const isView = file.endsWith('.tsx');
  if (folder === 'features')
    return isView ? 'feature views' : inside === 'view' ? 'feature pages' : 'features';
  const row = rows.find((name) => name === (isView ? `${folder} views` : folder));
  if (!row) throw new Error(`${relative(root, file)} lies in a folder that has no place in the table`);
  return row;
}

function importsOf(file: string): string[] {
  const text = readFileSync(file, 'utf8');
  return [
    ...text.matchAll(
      /^\s*(?:import|export)\b[^'"]*?from\s+'([^']+)'|^import\s+'([^']+)'|\bimport\('([^']+)'\)/gm,
    ),
  ].map((match) => match[1] ?? match[2] ?? match[3] ?? '');
}

const faults: string[] = [];
/** Which features the logic of a feature uses. */
const uses = new Map<string, Set<string>>();

for (const entry of readdirSync(app, { recursive: true, withFileTypes: true })) {
  const file = join(entry.parentPath, entry.name);
  // Tests and their helpers may use the real host and the sample shop.
  if (!entry.isFile() || !/\.tsx?$/.test(file) || /\.(test|testing)\.tsx?$/.test(file)) continue;
  const name = relative(root, file);
  const isLogic = file.endsWith('.ts');
  const row = rowOf(file);
  for (const target of importsOf(file)) {
    if (isLogic && /^react(-dom)?(\/|$)/.test(target)) faults.push(`${name}: logic imports ${target}`);
    if (!target.startsWith('.') || !/\.tsx?$/.test(target)) continue;
    const imported = resolve(dirname(file), target);
    if (isLogic && imported.endsWith('.tsx')) faults.push(`${name}: logic imports the view ${target}`);
    else if (!imported.startsWith(app))
      faults.push(`${name}: imports ${target} from outside the application`);
    else if (rows.indexOf(rowOf(imported)) > rows.indexOf(row))
      faults.push(`${name}: imports ${target}, which stands higher`);
    else if (row !== 'entries' && /\.testing\.tsx?$/.test(imported))
      faults.push(`${name}: imports ${target}, which is for tests`);
    if (row === 'features' && rowOf(imported) === 'features') {
      const [from, to] = [file, imported].map((path) => relative(app, path).split('/')[1] ?? '');
      if (from && to && from !== to) uses.set(from, (uses.get(from) ?? new Set()).add(to));
    }
  }
}

/** The way from a feature back to itself, if there is one. */
function circleFrom(start: string, path: readonly string[] = [start]): readonly string[] | undefined {
  for (const next of uses.get(path.at(-1) ?? start) ?? []) {
    if (next === start) return [...path, start];
    const circle = path.includes(next) ? undefined : circleFrom(start, [...path, next]);
    if (circle) return circle;
  }
  return undefined;
}
for (const feature of uses.keys()) {
  const circle = circleFrom(feature);
  if (circle) faults.push(`features need each other in a circle: ${circle.join(' → ')}`);
}

if (faults.length > 0) {
  console.error(faults.join('\n'));
  process.exitCode = 1;
}

/**
 * Keeps the house walkable: logic never imports React or a view, and imports go down the table.
 * A feature's logic stands below the hub, its views above the design system.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, extname, join, relative, resolve } from 'node:path';

const features =
  'auth checkout location push messages updates transfers content forms stories navigation interaction network settings integration automation identity-merge'.split(
    ' ',
  );

/** From the lowest to the highest; a file imports only from its own row and from those before it. */
const logic = ['base', 'platform', 'toolkit', 'domain', 'data', 'design', 'features', 'app-state', 'screens'];
const views = ['toolkit', 'design', 'features', 'screens'];

const root = resolve(import.meta.dirname, '..');
const app = join(root, 'app');

/** Where a file stands: its folder's row, views above all logic but the toolkit's, which stay low. */
function rank(file: string): number {
  const folder = relative(app, file).split('/')[0] ?? '';
  if (folder.includes('.')) return 100; // the entries beside the folders
  const drawn = extname(file) === '.tsx';
  // The session's logic stands beside the data that it guards.
  const row = folder === 'auth' && !drawn ? 'data' : features.includes(folder) ? 'features' : folder;
  if (!drawn) return logic.indexOf(row) * 2;
  return row === 'toolkit' ? logic.indexOf('toolkit') * 2 + 1 : 50 + views.indexOf(row);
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
for (const entry of readdirSync(app, { recursive: true, withFileTypes: true })) {
  const file = join(entry.parentPath, entry.name);
  // Tests and the scenes that they share may use the real host and the sample shop.
  if (!entry.isFile() || !/\.tsx?$/.test(file) || /(\.test|-scene)\.tsx?$/.test(file)) continue;
  const isLogic = file.endsWith('.ts');
  for (const target of importsOf(file)) {
    const name = relative(root, file);
    if (isLogic && /^react(-dom)?(\/|$)/.test(target)) faults.push(`${name}: logic imports ${target}`);
    if (!target.startsWith('.') || !/\.tsx?$/.test(target)) continue;
    const imported = resolve(dirname(file), target);
    if (isLogic && imported.endsWith('.tsx')) faults.push(`${name}: logic imports the view ${target}`);
    else if (!imported.startsWith(app))
      faults.push(`${name}: imports ${target} from outside the application`);
    else if (rank(imported) > rank(file)) faults.push(`${name}: imports ${target}, which stands higher`);
  }
}
if (faults.length > 0) {
  console.error(faults.join('\n'));
  process.exitCode = 1;
}

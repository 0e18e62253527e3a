/** Finds class names that a view takes from its style sheet and that are not there: the compiler can't see them. */
import { globSync, readFileSync } from 'node:fs';
import { dirname, join, relative, resolve } from 'node:path';

const root = resolve(import.meta.dirname, '..');
const faults: string[] = [];
for (const file of globSync('app/**/*.{ts,tsx}', { cwd: root }).map((path) => join(root, path))) {
  const text = readFileSync(file, 'utf8');
  for (const [, name, sheet = ''] of text.matchAll(/^import (\w+) from '(\..+\.module\.css)';$/gm)) {
    const known = new Set(
      [...readFileSync(join(dirname(file), sheet), 'utf8').matchAll(/\.([a-z][\w-]*)/gi)].map(
        ([, known]) => known,
      ),
    );
    for (const [, taken] of text.matchAll(new RegExp(`(?<![-/\\w])${name}\\.(\\w+)`, 'g')))
      if (!known.has(taken)) faults.push(`${relative(root, file)}: ${name}.${taken} is not in ${sheet}`);
  }
}
if (faults.length > 0) console.error([...new Set(faults)].join('\n'));
process.exitCode = faults.length > 0 ? 1 : 0;

/**
 * Keeps the page running on Chromium 111, as far as the types of `app/` can't: they know the language by its
 * age, but not the web's interfaces and styles. What is only an improvement where it exists is not listed, or
 * stands in an `@supports` of its own.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join, relative, resolve } from 'node:path';

/** What came later, with the version that brought it. */
const newer: Readonly<Record<'code' | 'styles', readonly (readonly [RegExp, number])[]>> = {
  code: [
    [/\bAbortSignal\.any\b/, 116],
    [/\bURL\.(?:canParse|parse)\b/, 120],
    [/\bscheduler\.yield\b/, 129],
    [/\b(?:show|hide|toggle)Popover\b|\bpopover(?:Target)?=/, 114],
    [/\bonScrollEnd\b|['"]scrollend['"]/, 114],
    [/\b(?:body|blob|response|request)\.bytes\(\)/, 132],
    [/\.getSetCookie\(/, 113],
    [/\bnew (?:CloseWatcher|EditContext|ScrollTimeline|ViewTimeline)\b/, 115],
  ],
  styles: [
    [/^\s*&/m, 112],
    [/\blight-dark\(/, 123],
    [/@(?:starting-style|scope|position-try)\b/, 117],
    [/\b(?:animation|scroll|view)-timeline\b/, 115],
    [/\banchor\(|\b(?:anchor-name|position-anchor):/, 125],
    [/\bsubgrid\b/, 117],
    [/\b(?:calc-size|round|mod|rem|abs|sign)\(/, 125],
    [/:(?:dir\(|popover-open|user-(?:in)?valid)/, 120],
    [/(?:^|[;{\s])mask(?:-image)?:/, 120],
  ],
};

const comments = /\/\*[\s\S]*?\*\//g;
const supported = /@supports[^{]*\{(?:[^{}]|\{[^{}]*\})*\}/g;

const root = resolve(import.meta.dirname, '..');
const faults: string[] = [];
for (const entry of readdirSync(join(root, 'app'), { recursive: true, withFileTypes: true })) {
  const file = join(entry.parentPath, entry.name);
  if (!entry.isFile() || !/\.(?:tsx?|css)$/.test(file) || /\.test\.tsx?$/.test(file)) continue;
  const text = readFileSync(file, 'utf8').replace(comments, '').replace(supported, '');
  for (const [pattern, version] of newer[file.endsWith('.css') ? 'styles' : 'code']) {
    const found = pattern.exec(text)?.[0].trim();
    if (found) faults.push(`${relative(root, file)}: "${found}" came with Chromium ${version}`);
  }
}
if (faults.length > 0) {
  console.error(faults.join('\n'));
  process.exitCode = 1;
}

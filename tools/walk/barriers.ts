import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { AxeResults, RunOptions, Spec } from 'axe-core';
import type { Page } from 'playwright-core';

/** Finds what stands in the way of those who use a screen reader, keys or a voice. */
const finder = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

const options: RunOptions = {
  resultTypes: ['violations'],
  // The bank's page is not ours, and no style of ours depends on what is fetched for it.
  iframes: false,
  preload: false,
  rules: {
    // What the eye sees is shorter than what is said: a long name is cut, «۳ در سبد» stands for «۳ عدد در سبد», and a
    // pin's number beside its label. The words are the same.
    'label-content-name-mismatch': { enabled: false },
    // What fades in has other colours for a moment. The tests of the theme hold the contrast of all its colours.
    'color-contrast': { enabled: false },
  },
};

const adjusted: Spec = {
  rules: [
    // HTML knows no button that counts. Readers do: it says the quantity, arrows change it, a press lets it be typed.
    { id: 'aria-allowed-role', selector: ':not(button[role=spinbutton])' },
  ],
};

/** Each barrier on the present screen: the rule that is broken, and where. */
export async function barriersOf(page: Page): Promise<readonly string[]> {
  if (!(await page.evaluate(() => 'axe' in globalThis))) {
    await page.evaluate(finder);
    await page.evaluate((adjusted) => globalThis.axe.configure(adjusted), adjusted);
  }
  const { violations } = await page.evaluate((options) => globalThis.axe.run(options), options);
  return violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html.slice(0, 160)}`));
}

declare global {
  var axe: { configure(spec: Spec): void; run(options: RunOptions): Promise<AxeResults> };
}

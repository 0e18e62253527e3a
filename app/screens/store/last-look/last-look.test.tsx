/*
 * Checks in a real layout that a page kept by `keepLastLook` and drawn again by `FirstLook` has
 * its words in the same places. The test shows a page, stores its look, draws that in a layer over
 * the page and compares the lines of both. At the end it changes the theme and forgets the look,
 * and expects nothing to be read either time.
 */
import { expect, onTestFinished, test } from 'vitest';
import { showTheme } from '../../../design/theme/show-theme.ts';
import { ZelvoraTheme } from '../../../design/theme/theme.ts';
import { createBrowserTestPlatform } from '../../../platform/browser-test-platform.testing.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { TextField } from '../../../toolkit/controls/text-field.tsx';
import { drawStatic } from '../../../toolkit/draw-static.tsx';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../../toolkit/test-device.testing.ts';
import { FirstLook } from './first-look.tsx';
import { keepLastLook } from './keep-last-look.ts';
import { forgetLastLook, readLastLook } from './last-look.ts';
import '../../../design/theme/theme.css';

/**
 * Latin letters within a right-to-left text.
 */
const long = 'برد توسعه با درگاه Type-C، سی پایه و آنتن بیرونی برای خانهٔ هوشمند';

/**
 * At 2 px each, all 200 rows are just 400 px high, so it is the limit on the stored length that
 * has to leave out the last ones.
 */
const rows = Array.from({ length: 200 }, (_, row) => `ردیف ${row} از فهرستی بلند`);

/** The lines of a text as they stand on the screen. */
function linesOf(text: string, within: Element): number[][] {
  // The loop has no body: it stops with `currentNode` at the first text node that equals `text`.
  const nodes = document.createTreeWalker(within, NodeFilter.SHOW_TEXT);
  while (nodes.nextNode() && nodes.currentNode.textContent !== text);
  const range = document.createRange();
  range.selectNodeContents(nodes.currentNode);
  return [...range.getClientRects()].map(({ x, y, width }) => [x, y, width]);
}

test('the next start begins with every word where it was left', async () => {
  const { platform, dispose } = await createBrowserTestPlatform();
  onTestFinished(dispose);
  const { preferences } = platform;
  const { settings } = new TestDevice();
  const show = (theme: ZelvoraTheme) => showTheme(document.documentElement, theme, settings);
  show(ZelvoraTheme.light);
  const { screen } = await renderPage(
    <main style={{ padding: 20 }}>
      <h1 style={{ font: 'var(--title-large)', margin: '0 0 20px' }}>{long}</h1>
      <Button icon="search">دیدن محصولات</Button>
      <TextField value="" onChange={() => undefined} placeholder="جستجو" />
      {rows.map((row) => (
        <p key={row} style={{ margin: 0, lineHeight: '2px' }}>
          {row}
        </p>
      ))}
      <nav>خانه</nav>
    </main>,
  );
  const page = screen.getByRole('main').element();
  // The `nav` inside the page is handed over as the bar, so it is skipped in the walk and written
  // separately.
  keepLastLook(preferences, page, page.querySelector('nav'));
  const look = document.createElement('div');
  // The boxes were measured from the corner of the window, so the layer has to begin there too.
  look.style.cssText = 'position: fixed; inset: 0';
  document.body.append(look);
  onTestFinished(() => look.remove());
  look.append(drawStatic(<FirstLook parts={readLastLook(preferences)} />));
  for (const text of [long, 'دیدن محصولات']) {
    const lines = linesOf(text, page);
    // The count is compared first, because a line without a partner would be measured against 0
    // below.
    expect(linesOf(text, look)).toHaveLength(lines.length);
    const moves = linesOf(text, look).flatMap((line, row) =>
      line.map((at, side) => at - (lines[row]?.[side] ?? 0)),
    );
    // Boxes are stored in whole points, so a shift of up to one is expected.
    expect(Math.max(...moves.map(Math.abs))).toBeLessThanOrEqual(1);
  }
  expect(look.textContent).toContain('جستجو');
  // What has no room is left out, but not the bar at the bottom.
  expect(look.textContent).not.toContain('ردیف 199');
  expect(look.textContent).toMatch(/خانه$/);

  // The theme is part of what a look must match, so the stored one does not count in the dark.
  // Light is set again before forgetting, so that the empty result comes from that and not from
  // the theme.
  show(ZelvoraTheme.dark);
  expect(readLastLook(preferences)).toEqual([]);
  show(ZelvoraTheme.light);
  forgetLastLook(preferences);
  expect(readLastLook(preferences)).toEqual([]);
});

/*
 * Measures on a rendered page that the minus of a number stands to the left of its first digit, in
 * values of either direction.
 */
import { expect, test } from 'vitest';
import { renderPage } from '../../toolkit/pages/test-page.testing.tsx';
import { textDirection } from './text-direction.ts';
import { zvWholeCodes } from './whole-codes.tsx';

/** Where the first such letter stands on the screen. */
function leftOf(letter: string, element: Element): number {
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    const at = text.textContent?.indexOf(letter) ?? -1;
    if (at < 0) continue;
    const range = new Range();
    range.setStart(text, at);
    range.setEnd(text, at + 1);
    return range.getBoundingClientRect().left;
  }
  throw new Error(`There is no ${letter}`);
}

// The mark put in before a sign counts as a letter of a code, so the mark and «-40» together are
// cut out as a piece of four characters.
test.each(['-40 °C', '-40°C تا 85°C', 'دمای کار (-40 تا 85 درجه)', 'ولتاژ -۴ تا 4 ولت'])(
  'the sign of «%s» stands before its number',
  async (value) => {
    const { screen } = await renderPage(
      <p data-testid="value" dir={textDirection(value)}>
        {zvWholeCodes(value)}
      </p>,
    );
    const shown = screen.getByTestId('value').element();
    // The last value holds both a Persian and a Latin four; the Persian one follows the sign, so
    // it is looked for first.
    expect(leftOf('-', shown)).toBeLessThan(leftOf(value.includes('۴') ? '۴' : '4', shown));
  },
);

/*
 * Renders sentences and product names in a real page and measures where single letters land, since
 * the text content alone cannot show the order in which mixed Persian and Latin text is read. Each
 * case lists letters as they must follow one another from left to right on the screen. The last
 * test measures heights instead, to see which pieces share a line.
 */
import { expect, test } from 'vitest';
import { renderPage } from '../../toolkit/pages/test-page.testing.tsx';
import { zvMixedTextSpan } from './mixed-text.tsx';
import { zvSentence } from './sentence.tsx';
import { textDirection } from './text-direction.ts';

/** Where the first such text stands on the screen. */
function placeOf(wanted: string, element: Element): DOMRect {
  // Elements split the sentence into several text nodes, so each is searched by itself; a text
  // that runs across two of them is not found.
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    const at = text.textContent?.indexOf(wanted) ?? -1;
    if (at < 0) continue;
    const range = new Range();
    range.setStart(text, at);
    // One character is enough: for a whole word this measures its first letter.
    range.setEnd(text, at + 1);
    return range.getBoundingClientRect();
  }
  throw new Error(`There is no ${wanted}`);
}

test.each([
  // Numbers keep their signs in front.
  ['-40 °C', '-', '4', '°', 'C'],
  ['-40°C تا 85°C', 'ت', '-', '4', '°'],
  ['دمای کار (-40 تا 85 درجه)', '-', '4', 'د'],
  ['ولتاژ -۴ تا 4 ولت', '-', '۴', 'و'],
  // What stands beside Latin words keeps its place.
  ['حافظهٔ PSRAM ۸ مگابایت', 'م', '۸', 'P', 'ح'],
  ['LCD و OLED · 4 کالا', 'ک', '4', '·', 'O', 'و', 'L'],
  ['برد ESP32 + کابل', 'ک', '+', 'E', 'ب'],
  ['پورت USB / سریال', 'س', '/', 'U', 'پ'],
  ['زبان C++ و USB 2.0 (Type-C) دارد', 'د', 'U', '2', '(', 'T', ')', 'و', 'C', '+', 'ز'],
])('«%s» is read in its order', async (sentence, ...fromLeft) => {
  const { screen } = await renderPage(
    <p data-testid="sentence" dir={textDirection(sentence)}>
      {zvSentence(sentence)}
    </p>,
  );
  const shown = screen.getByTestId('sentence').element();
  const places = fromLeft.map((letter) => placeOf(letter, shown).left);
  // Sorting a copy leaves the measured order as it was, so the two agree only if no letter stands
  // left of the one before it.
  expect(places).toEqual(places.toSorted((a, b) => a - b));
  // The wrapping elements may add or drop no characters.
  expect(shown.textContent).toBe(sentence);
});

test.each([
  ['ماژول ESP32 - قرمز', 'ق', '-', 'E', 'م'],
  ['با کارت microSD.', '.', 'm', 'ک', 'ب'],
  ['برد ESP32-CAM + کابل', 'ک', '+', 'E', 'ب'],
  ['زبان C++ دارد', 'د', 'C', '+', 'ز'],
  ['به info@shop.ir بنویسید', 'س', 'i', '@', 'h', 'ه'],
  ['پیوند https://a.ir/b را', 'ر', 't', ':', 'b', 'پ'],
  ['مبدل USB (Type-C) نو', 'ن', 'U', '(', 'T', ')', 'م'],
  ['باتری 3.7V, 2000 mAh نو', 'ن', '3', ',', 'm', 'ب'],
  ['باتری 2000 mAh نو', 'ن', '2', 'm', 'ب'],
])('the name «%s» is read in its order', async (text, ...fromLeft) => {
  // The direction is fixed here, unlike for sentences, where the text itself decides it.
  const { screen } = await renderPage(
    <p data-testid="text" dir="rtl">
      {zvMixedTextSpan(text)}
    </p>,
  );
  const shown = screen.getByTestId('text').element();
  const places = fromLeft.map((letter) => placeOf(letter, shown).left);
  expect(places).toEqual(places.toSorted((a, b) => a - b));
  expect(shown.textContent).toBe(text);
});

test('no line ends or begins with the dot between two pieces', async () => {
  // At `min-content` the line breaks wherever it may. «توسعه · 11» has 10 letters, within the
  // default limit of 16, and so stays in one piece.
  const { screen } = await renderPage(
    <p data-testid="sentence" style={{ inlineSize: 'min-content' }}>
      {zvSentence('بردهای توسعه · 11 کالا')}
    </p>,
  );
  const sentence = screen.getByTestId('sentence').element();
  const [before, word, dot, next] = ['بردهای', 'توسعه', '·', '11'].map((text) => placeOf(text, sentence).y);
  expect([word, next]).toEqual([dot, dot]);
  // Shows that the paragraph was broken at all; on a single line the check above would prove
  // nothing.
  expect(before).not.toBe(dot);
});

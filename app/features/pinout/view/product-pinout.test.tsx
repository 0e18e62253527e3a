/*
 * Runs the pinout in a browser page, with a test platform behind the preferences and a loader that
 * a test may replace. Pins and buttons are found by role and accessible name, so the Persian words
 * and the spoken pin names are part of what is checked. openPinout gives back the screen, the
 * source links opened, a way to change the product and one to render again on the same
 * preferences. The last test does without it and renders PinFacts alone.
 */
import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { BoardPinout } from '../../../domain/board-pinout.ts';
import { createBrowserTestPlatform } from '../../../platform/browser-test-platform.testing.ts';
import { WithValue } from '../../../toolkit/controls/test-value.testing.tsx';
import { HastyFinger } from '../../../toolkit/gestures/test-finger.testing.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { judgeTaps } from '../../../toolkit/taps/judge-taps.ts';
import { sampleBoard } from '../sample-board.testing.ts';
import { PinFacts } from './pin-facts.tsx';
import { ProductPinout } from './product-pinout.tsx';
import '../../../design/theme/theme.css';

const nothing = () => undefined;

async function openPinout(
  loadPinout: (id: number) => Promise<BoardPinout | undefined> = async (id) => sampleBoard(id),
) {
  const { platform, dispose } = await createBrowserTestPlatform();
  onTestFinished(dispose);
  const opened: string[] = [];
  let show: (productId: number) => void = nothing;
  // A function, so that a test can unmount and render anew while the platform, and with it the
  // stored preferences, stays the same.
  const page = () =>
    renderPage(
      <WithValue start={7}>
        {(productId, change) => {
          show = change;
          return (
            <div style={{ blockSize: '100%', overflow: 'auto' }}>
              <ProductPinout
                productId={productId}
                loadPinout={loadPinout}
                preferences={platform.preferences}
                onOpenSource={(url) => void opened.push(url)}
              />
              <p>پایان</p>
            </div>
          );
        }}
      </WithValue>,
    );
  // The wrapper looks up `show` at the call, so it uses the setter from the latest render.
  return { ...(await page()), again: page, opened, show: (productId: number) => show(productId) };
}

test('a touched pin tells what is known of it, until it is touched again', async () => {
  const { screen, opened } = await openPinout();
  const pin = screen.getByRole('button', { name: 'VCC, 1' });
  await pin.click();
  await expect.element(pin).toHaveAttribute('aria-pressed', 'true');
  for (const fact of ['3–5 V', 'نام‌های دیگر · VDD / 5V', 'Power', 'تغذیه', 'بیش از ۵ ولت برد را می‌سوزاند.'])
    await expect.element(screen.getByText(fact, { exact: true })).toBeVisible();
  await expect.element(screen.getByRole('img', { name: 'خطر' })).toBeVisible();
  // Another pin takes over the selection; this one has no description, so its state is put into
  // words.
  await screen.getByRole('button', { name: 'N/C, 4' }).click();
  await expect.element(screen.getByText('بدون اتصال')).toBeVisible();
  await expect.element(pin).toHaveAttribute('aria-pressed', 'false');
  await screen.getByRole('button', { name: 'N/C, 4' }).click();
  await expect.element(screen.getByText('بدون اتصال')).not.toBeInTheDocument();
  await screen.getByRole('button', { name: 'منبع' }).click();
  expect(opened).toEqual(['https://docs.example/board']);
});

test('for the keyboard the pins of a section are one stop, from which arrows go on', async () => {
  const { screen } = await openPinout();
  const focused = () => document.activeElement?.getAttribute('aria-label');
  const first = screen.getByRole('button', { name: 'VCC, 1' });
  await expect.element(first).toBeVisible();
  // Counts the pins that Tab can reach, which must be as many as there are diagrams.
  const stops = document.querySelectorAll('[aria-pressed][tabindex="0"]');
  expect(stops).toHaveLength(document.querySelectorAll('[data-arrows]').length);
  first.element().focus();
  await userEvent.keyboard('{ArrowDown}');
  expect(focused()).toBe('N/C, 4');
  // Tab must leave the grid at once, as the other pins have tabindex -1; on the way back it comes
  // to the pin last reached, not to the first one.
  await userEvent.keyboard('{Tab}');
  expect(document.activeElement?.closest('[data-arrows]')).toBeNull();
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  expect(focused()).toBe('N/C, 4');
});

test('a section stays as it was turned and shown, and the card as it was closed', async () => {
  const { screen, again } = await openPinout();
  // The names in document order, cut to three characters; the 'D1' with a carriage return shows
  // that the spoken name keeps its line break.
  const order = () =>
    screen
      .getByRole('button', { name: /^(VCC|N\/C|D1)/ })
      .elements()
      .map((pin) => pin.getAttribute('aria-label')?.slice(0, 3));
  const rotate = screen.getByRole('button', { name: 'چرخش ۹۰ درجه' });
  await expect.element(rotate).toBeVisible();
  expect(rotate.elements()).toHaveLength(1); // the section of one pin is not turned
  expect(order()).toEqual(['VCC', 'D1\r', 'N/C']);
  await rotate.click();
  // Turned clockwise, the rows are N/C and VCC, then N/A and GND, then the empty place and D1.
  await expect.poll(order).toEqual(['N/C', 'VCC', 'D1\r']);
  // The last such button belongs to the section of one pin, so only that one becomes a table.
  await screen.getByRole('button', { name: 'نمای جدولی' }).last().click();
  await expect.element(screen.getByRole('table').getByText('A0')).toBeVisible();
  const title = screen.getByRole('button', { name: 'پین‌آوت برد' });
  await title.click();
  await expect.element(title).toHaveAttribute('aria-expanded', 'false');
  // Without this the first card would still be on the page beside the new one.
  await screen.unmount();

  const next = await again();
  const closed = next.screen.getByRole('button', { name: 'پین‌آوت برد' });
  await expect.element(closed).toHaveAttribute('aria-expanded', 'false');
  await closed.click();
  await expect.element(next.screen.getByRole('table').getByText('A0')).toBeVisible();
  await expect.element(next.screen.getByRole('button', { name: 'N/C, 4' })).toBeVisible();
  // N/C coming before VCC shows that the rotation was kept as well.
  expect(
    next.screen
      .getByRole('button', { name: /^(VCC|N\/C)/ })
      .first()
      .element().ariaLabel,
  ).toBe('N/C, 4');
});

test('of two quick taps the second switches and opens back what the first one did', async () => {
  onTestFinished(judgeTaps());
  const { screen } = await openPinout();
  const finger = new HastyFinger();
  // Both names of this button begin with the same word, so the locator finds it before and after
  // switching.
  const view = screen.getByRole('button', { name: /^نمای/ }).first();
  await finger.tap(view);
  await expect.element(view).toHaveAccessibleName('نمای چیدمان');
  await finger.again(200);
  await expect.element(view).toHaveAccessibleName('نمای جدولی');
  const title = screen.getByRole('button', { name: 'پین‌آوت برد' });
  await finger.tap(title);
  await expect.element(title).toHaveAttribute('aria-expanded', 'false');
  await finger.again(200);
  await expect.element(title).toHaveAttribute('aria-expanded', 'true');
});

test('only the pinout of the product that is shown appears, and a failure leaves no trace', async () => {
  const answers = new Map<number, (board: BoardPinout) => void>();
  // Product 9 fails at once; the other answers are held back until the test gives them, in an
  // order of its choice.
  const { screen, show } = await openPinout((id) =>
    id === 9 ? Promise.reject(new Error('No network')) : new Promise((resolve) => answers.set(id, resolve)),
  );
  const title = screen.getByRole('button', { name: 'پین‌آوت برد' });
  await expect.poll(() => answers.size).toBe(1);
  show(8);
  await expect.poll(() => answers.size).toBe(2);
  answers.get(8)?.(sampleBoard(8));
  // The answer for 7 comes last, after the product has changed to 8.
  answers.get(7)?.(sampleBoard(7));
  await expect.element(title).toBeVisible();
  show(9);
  await expect.element(title).not.toBeInTheDocument();
  // Measures the element before the closing paragraph, which must take up no height after the
  // failure.
  expect(screen.getByText('پایان').element().previousElementSibling?.clientHeight).toBe(0);
});

test('a page in English has an English pinout', async () => {
  const { screen } = await openPinout(async (id) => {
    // Set while loading, so before the board is rendered, since the words are chosen at rendering.
    document.documentElement.lang = 'en';
    return sampleBoard(id);
  });
  await expect.element(screen.getByRole('heading', { name: 'Board pinout' })).toBeVisible();
  await expect.element(screen.getByRole('heading', { name: 'Pins', exact: true })).toBeVisible();
  // This section has no English name, so the Persian one stands in.
  await expect.element(screen.getByRole('heading', { name: 'پایهٔ تکی' })).toBeVisible();
  await expect.element(screen.getByRole('img', { name: 'Empty pin position' })).toBeVisible();
});

test('what is told of a pin stays in sight, however long its names are', async () => {
  const pin = sampleBoard().sections[0]?.pins[0];
  if (!pin) throw new Error('The board has no pins');
  // 36 characters without a space, which ordinary wrapping can't break to fit a narrow column.
  const long = 'GPIO12ADC2CH5TOUCH5HSPIMISORTCGPIO15';
  const text = { fa: long, en: long };
  const named = { ...pin, value: long, aliases: [long], description: text, functions: [text], note: text };
  const { screen } = await renderPage(
    <div data-testid="column" style={{ inlineSize: 140 }}>
      <PinFacts pin={named} />
    </div>,
  );
  const column = screen.getByTestId('column');
  await expect.element(column).toBeVisible();
  // Text that ran over the edge would make scrollWidth larger than the 140 pixels set.
  expect(column.element().scrollWidth).toBe(140);
});

/*
 * Drives the quantity control, the buy button and the change between them as a user would, by
 * clicks, keys and quick taps. `WithValue` holds the current value, hands each change back to what
 * it draws and logs it, so most tests end by comparing that log with the steps they took.
 * `showQuantity` sets up the quantity alone; `renderPurchase` shows either control through
 * `Purchase` and lets a test replace the product, quantity or save state from outside.
 */
import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { CollectionSaveState } from '../../data/collections/collection-save-state.ts';
import { WithValue } from '../../toolkit/controls/test-value.testing.tsx';
import { HastyFinger } from '../../toolkit/gestures/test-finger.testing.ts';
import { listen } from '../../toolkit/heard.testing.ts';
import { renderPage } from '../../toolkit/pages/test-page.testing.tsx';
import { judgeTaps } from '../../toolkit/taps/judge-taps.ts';
import { TestDevice } from '../../toolkit/test-device.testing.ts';
import { showTheme } from '../theme/show-theme.ts';
import { ZelvoraTheme } from '../theme/theme.ts';
import { ZvBuyButton } from './buy-button.tsx';
import { ZvCartActionTransition } from './cart-action-transition.tsx';
import { ZvQuantity } from './quantity.tsx';
import '../theme/theme.css';

/**
 * Draws a quantity that follows its own changes. `asked` lists the requested quantities in order,
 * so a step that was refused shows as a missing entry. Without `max` no upper limit is passed on.
 */
async function showQuantity(start: number, max?: number) {
  const asked: number[] = [];
  const { screen } = await renderPage(
    <WithValue start={start} log={asked}>
      {(quantity, change) => <ZvQuantity quantity={quantity} max={max} onChanged={change} />}
    </WithValue>,
  );
  const number = screen.getByRole('spinbutton', { name: 'ویرایش تعداد' });
  return {
    screen,
    asked,
    number,
    /** Opens the dialog, types over what stands there and saves. */
    async edit(text: string) {
      await number.click();
      const field = screen.getByRole('textbox', { name: 'تعداد' });
      // The keyboard types into whatever has the focus, so the text has to wait for the field.
      await expect.element(field).toHaveFocus();
      await userEvent.keyboard(text);
      await screen.getByRole('button', { name: 'ذخیره تعداد' }).click();
      // Handed back for the case where the dialog refuses the text and the field stays open.
      return field;
    },
  };
}

test('the quantity goes up and down within its limits; at one it offers to remove', async () => {
  const { screen, asked, number } = await showQuantity(2, 3);
  const more = screen.getByRole('button', { name: 'افزایش تعداد' });
  const heard = listen();
  await more.click();
  await expect.element(number).toHaveAttribute('aria-valuetext', '۳');
  await expect.element(more).toBeDisabled();
  await expect.poll(() => heard).toEqual(['۳']); // the focus stays on a button that has nothing new to say
  number.element().focus();
  // At 3, the limit, the first key asks for nothing; the next two ask for 2 and 1. Only at 1 does
  // the button for less become the one that removes, which asks for 0.
  await userEvent.keyboard('{ArrowUp}{ArrowDown}{ArrowDown}');
  await screen.getByRole('button', { name: 'حذف از سبد' }).click();
  await expect.element(screen.getByRole('button', { name: 'کاهش تعداد' })).toBeDisabled();
  expect(asked).toEqual([3, 2, 1, 0]);
});

test('a quantity that the shop no longer has can be taken back step by step', async () => {
  const { screen, asked, number } = await showQuantity(5, 3);
  await expect.element(screen.getByRole('button', { name: 'افزایش تعداد' })).toBeDisabled();
  await screen.getByRole('button', { name: 'کاهش تعداد' }).click();
  number.element().focus();
  await userEvent.keyboard('{ArrowRight}{ArrowLeft}');
  // The click asks for 4. Of the two arrow keys just one leaves an entry, as a step up from above
  // the limit is refused.
  expect(asked).toEqual([4, 3]);
});

test('a quantity can be typed in any digits, and nothing but digits', async () => {
  const { asked, edit, screen, number } = await showQuantity(5);
  // A Persian one and an Arabic two, between a minus and a letter that are dropped: 12 is left,
  // and it replaces the 5 that stood there.
  await edit('-۱a٢');
  await expect.element(number).toHaveAttribute('aria-valuetext', '۱۲');
  await edit('12');
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
  // Saving 12 over 12 closes the dialog without asking for a change, hence a single entry.
  expect(asked).toEqual([12]);
});

test('a quantity that changed behind the dialog is set back to the one saved there', async () => {
  const asked: number[] = [];
  let change: (quantity: number) => void = () => undefined;
  const { screen } = await renderPage(
    <WithValue start={5} log={asked}>
      {(quantity, set) => {
        // Keeps the setter within reach of the test, which uses it to change the quantity while
        // the dialog is open.
        change = set;
        return <ZvQuantity quantity={quantity} onChanged={set} />;
      }}
    </WithValue>,
  );
  await screen.getByRole('spinbutton').click();
  const save = screen.getByRole('button', { name: 'ذخیره تعداد' });
  await expect.element(save).toBeVisible();
  change(8);
  await save.click();
  await expect.element(screen.getByRole('spinbutton')).toHaveAttribute('aria-valuetext', '۵');
  // The 8 is the change from outside, which goes through the same log. The dialog still holds the
  // 5 it was opened with; as that now differs from the current quantity, saving it asks for a
  // change.
  expect(asked).toEqual([8, 5]);
});

test('the Enter that saves a quantity does not open the dialog again', async () => {
  const { asked, number, screen } = await showQuantity(5, 20);
  await number.click();
  await expect.element(screen.getByRole('textbox', { name: 'تعداد' })).toHaveFocus();
  await userEvent.keyboard('7{Enter}');
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
  // The focus returns to the very element on which Enter opens the dialog, so one key press must
  // not do both. The log alone would not show a dialog that opened again.
  await expect.element(number).toHaveFocus();
  expect(asked).toEqual([7]);
});

test('after a text confirmed with Enter the focus is back unseen, until keys go on from there', async () => {
  const { number, screen } = await showQuantity(5, 20);
  const frame = () => getComputedStyle(number.element()).outlineStyle;
  const tooltip = screen.getByText('ویرایش تعداد');
  // Waits for the focus on both sides: in the field before typing, and back on the number before
  // the caller looks at its frame.
  const type = async (text: string) => {
    await expect.element(screen.getByRole('textbox', { name: 'تعداد' })).toHaveFocus();
    await userEvent.keyboard(text);
    await expect.element(number).toHaveFocus();
  };
  await number.click();
  await type('7{Enter}');
  await expect.element(number).toHaveAttribute('aria-valuetext', '۷');
  // Read at once and not polled, so a frame or tooltip that showed up for a moment here would fail
  // the test.
  expect([frame(), tooltip.elements()]).toEqual(['none', []]);
  await userEvent.keyboard('{ArrowUp}');
  await expect.poll(frame).toBe('solid');
  // Who has opened the dialog by keys sees where they go on.
  await userEvent.keyboard('{Enter}');
  await type('9{Enter}');
  expect(frame()).toBe('solid');
  await expect.element(tooltip).toBeInTheDocument();
});

test('a quantity outside the limits stays in the dialog, with the reason', async () => {
  const { asked, edit, screen } = await showQuantity(5, 20);
  const field = await edit('21');
  await expect.element(field).toHaveAccessibleDescription('تعداد باید بین 0 و 20 باشد.');
  await expect.element(field).toHaveFocus();
  // Two steps back erase the 21 and Enter then tries to save an empty field, which has a reason of
  // its own. Escape leaves without asking for anything.
  await userEvent.keyboard('{Backspace}{Backspace}{Enter}');
  await expect.element(field).toHaveAccessibleDescription('تعداد را وارد کنید.');
  await userEvent.keyboard('{Escape}');
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
  expect(asked).toEqual([]);
});

// The widths come in pairs one point apart, on both sides of the place where the label folds away.
// Larger texts need more room: the limit moves from 155 to 202.
test.each([
  [155, 14, true],
  [154, 14, false],
  [202, 18.2, true],
  [201, 18.2, false],
])('a buy button of %i points with texts of %f shows its label: %s', async (width, shown, isLong) => {
  // The factor is `shown / 14`: 14 leaves texts as they are, 18.2 makes them 1.3 times as large.
  const device = new TestDevice({ scaleText: (points) => (points * shown) / 14 });
  showTheme(document.documentElement, ZelvoraTheme.light, device.settings);
  const { screen } = await renderPage(
    <div style={{ inlineSize: width }}>
      <ZvBuyButton label="خرید" icon="add" onPressed={() => undefined} />
    </div>,
    device,
  );
  const button = screen.getByRole('button', { name: 'خرید' });
  expect(button.element().getBoundingClientRect().width).toBe(width);
  // The element around the label is measured, since that is what folds; a width of 0 counts as
  // hidden.
  const label = screen.getByText('خرید').element().parentElement?.getBoundingClientRect();
  expect((label?.width ?? 0) > 0).toBe(isLong);
});

interface Shown {
  readonly productId: number;
  readonly quantity: number;
  readonly saveState?: CollectionSaveState;
  readonly onChanged?: (quantity: number) => void;
}

/**
 * Both `inCart` and the choice of the child hang on `quantity > 0`, so the transition is never
 * told something other than what it shows. Without a `saveState` the change counts as settled.
 */
function Purchase({ productId, quantity, saveState = 'idle', onChanged = () => undefined }: Shown) {
  return (
    <ZvCartActionTransition productId={productId} inCart={quantity > 0} saveState={saveState}>
      {quantity > 0 ? (
        <ZvQuantity quantity={quantity} onChanged={onChanged} />
      ) : (
        <ZvBuyButton label="افزودن به سبد" icon="add" onPressed={() => onChanged(1)} />
      )}
    </ZvCartActionTransition>
  );
}

/** The button of a product that is not in the cart yet, and the way to show something else in its place. */
async function renderPurchase() {
  let show: (shown: Shown) => void = () => undefined;
  const { screen } = await renderPage(
    <WithValue<Shown> start={{ productId: 1, quantity: 0 }}>
      {(shown, change) => {
        show = change;
        return <Purchase {...shown} />;
      }}
    </WithValue>,
  );
  // Wrapped in a function so that each call uses the setter of the latest drawing; handing out
  // `show` itself would fix the one of this moment.
  return { screen, show: (shown: Shown) => show(shown) };
}

test('the button gives way to the quantity and keeps the focus; another product changes at once', async () => {
  const { screen, show } = await renderPurchase();
  const leaving = () => document.querySelectorAll('[data-switch=out]').length;
  let mostLeaving = 0;
  // The cross-fade may be over before a check gets to look, so the observer keeps the highest
  // number of leaving parts seen at once.
  const watch = new MutationObserver(() => {
    mostLeaving = Math.max(mostLeaving, leaving());
  });
  watch.observe(document.body, { subtree: true, childList: true, attributes: true });
  onTestFinished(() => watch.disconnect());
  const buy = screen.getByRole('button', { name: 'افزودن به سبد' });
  buy.element().focus();
  show({ productId: 1, quantity: 1, saveState: 'saving' });
  await expect.element(screen.getByRole('button', { name: 'افزایش تعداد' })).toHaveFocus();
  await expect.element(screen.getByText('در حال ذخیره…')).toBeInTheDocument();
  await expect.poll(leaving).toBe(0);
  // Exactly one: 0 would mean that the button vanished without a fade.
  expect(mostLeaving).toBe(1);

  show({ productId: 2, quantity: 0 });
  await expect.element(buy).toBeVisible();
  show({ productId: 3, quantity: 5 });
  await expect.element(screen.getByRole('spinbutton')).toHaveAttribute('aria-valuetext', '۵');
  show({ productId: 4, quantity: 6 });
  await expect.element(screen.getByRole('spinbutton')).toHaveAttribute('aria-valuetext', '۶');
  // Not polled, as waiting would let a fade run out unnoticed. From product 3 to 4 both sides are
  // quantities, and that change has to be immediate too.
  expect(leaving()).toBe(0);
});

test('quick taps on the buy button do not press what has taken its place, but one aimed at the quantity counts', async () => {
  // `judgeTaps` takes effect here, before anything is drawn; what it returns is called when the
  // test ends.
  onTestFinished(judgeTaps());
  const asked: number[] = [];
  const { screen } = await renderPage(
    <WithValue<Shown> start={{ productId: 1, quantity: 0 }}>
      {(shown, change) => (
        <Purchase
          {...shown}
          onChanged={(quantity) => {
            asked.push(quantity);
            change({ productId: 1, quantity });
          }}
        />
      )}
    </WithValue>,
  );
  const finger = new HastyFinger();
  const buy = screen.getByRole('button', { name: 'افزودن به سبد' }).element();
  const more = screen.getByRole('button', { name: 'افزایش تعداد' });
  await finger.tap(buy, { x: 20 });
  await expect.element(more).toBeVisible();
  // Three more taps where the buy button was, while the quantity already stands there. The log
  // stays at the single 1.
  for (let tap = 0; tap < 3; tap++) await finger.again(200);
  expect(asked).toEqual([1]);
  await finger.tap(more);
  await expect.element(screen.getByRole('spinbutton')).toHaveAttribute('aria-valuetext', '۲');
  // A quick second tap counts here, because the first was already aimed at this button: 2 becomes
  // 3.
  await finger.again(100);
  expect(asked).toEqual([1, 2, 3]);
});

test('that a change in the cart waits for the line is said once, and not at all where a message says it', async () => {
  const { screen, show } = await renderPurchase();
  const place = () => screen.getByText(/^(در حال ذخیره…|در انتظار همگام‌سازی)$/).element();
  // Takes one change through two attempts and notes for each state whether its text is announced.
  // The text is awaited first, or the previous state would be read.
  const steps = async (quantity: number) => {
    const said: boolean[] = [];
    for (const saveState of ['saving', 'queued', 'saving', 'queued'] as const) {
      show({ productId: 1, quantity, saveState });
      const text = saveState === 'saving' ? 'در حال ذخیره…' : 'در انتظار همگام‌سازی';
      await expect.element(screen.getByText(text)).toBeInTheDocument();
      said.push(place().ariaLive === 'polite');
    }
    // Back to idle, which ends the change: the indicator forgets what it has said, and the
    // transition notes that the product is now in the cart.
    show({ productId: 1, quantity });
    await expect.element(screen.getByText(/^در /)).not.toBeInTheDocument();
    return said;
  };
  // The order of the two calls matters. During the first the product is new to the cart, so a
  // message tells of it and the line stays silent. During the second it was there before, so the
  // first `queued` is announced and the later one is not.
  expect(await steps(1)).toEqual([false, false, false, false]);
  expect(await steps(2)).toEqual([false, true, false, false]);
});

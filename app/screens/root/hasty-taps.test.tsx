/*
 * Puts buttons that replace one another in one place and checks which taps dropHastyTaps lets
 * through to them. Steps writes down the name of each button whose press arrives, so a dropped tap
 * shows as a missing entry. Real double clicks are hasty because the browser counts them, while
 * tap() makes touches that are hasty only by their time. The filter goes onto the body before the
 * first tap, since it has to know what was touched.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { showDialog } from '../../toolkit/overlays/dialog.tsx';
import { renderPage } from '../../toolkit/pages/test-page.testing.tsx';
import { dropHastyTaps } from './hasty-taps.ts';

const place = {
  position: 'fixed',
  insetInlineStart: 0,
  insetBlockEnd: 0,
  inlineSize: 300,
  blockSize: 48,
} as const;

/** Each step has a control of its own in the same place. */
function Steps({
  names,
  about = [],
  pressed,
}: {
  names: readonly string[];
  about?: readonly string[];
  pressed: string[];
}) {
  const [step, setStep] = useState(0);
  const name = names[step];
  const press = () => {
    pressed.push(name ?? '');
    setStep(step + 1);
  };
  return (
    <button key={step} type="button" style={place} aria-description={about[step]} onClick={press}>
      {name}
    </button>
  );
}

/** A touch that the web view counts as the first one, whenever it comes. */
function tap(element: Element, at: { clientX: number; clientY: number }, time: number): void {
  // With a detail of 1 nothing but the time since the last touch can make this tap hasty; a detail
  // of 0 would pass as a key press.
  const click = new PointerEvent('click', { detail: 1, pointerType: 'touch', bubbles: true, ...at });
  // The browser sets timeStamp itself and it cannot be assigned, so a property on the event hides
  // it. The pauses then do not depend on how fast the test runs.
  Object.defineProperty(click, 'timeStamp', { value: time });
  element.dispatchEvent(click);
}

test('the second tap of an impatient finger presses nothing that has come in the place of what it touched', async () => {
  const pressed: string[] = [];
  const { screen } = await renderPage(<Steps names={['ادامه', 'مرحله قبل', 'ادامه']} pressed={pressed} />);
  dropHastyTaps(document.body);
  await userEvent.dblClick(screen.getByText('ادامه'));
  expect(pressed).toEqual(['ادامه']);
  // A separate mouse click has a detail of 1 and is no touch, so it counts however soon it comes.
  await screen.getByText('مرحله قبل').click();
  expect(pressed).toEqual(['ادامه', 'مرحله قبل']);
});

test('a dialog that an impatient finger has opened stays open, and closes without a press on what lies under it', async () => {
  const pressed: string[] = [];
  const { screen, stack } = await renderPage(<Steps names={['باز کردن', 'حذف']} pressed={pressed} />);
  dropHastyTaps(document.body);
  const button = screen.getByRole('button').element();
  const { left, top } = button.getBoundingClientRect();
  const at = { clientX: left + 10, clientY: top + 10 };
  const start = performance.now() + 1000; // other tests have tapped before
  tap(button, at, start);
  void showDialog(stack, { label: 'پرسش', view: () => 'بله؟' });
  const dialog = screen.getByRole('dialog');
  await expect.element(dialog).toBeVisible();
  // What lies beside the dialog is the element before it, and a touch there closes the dialog.
  const beside = dialog.element().previousElementSibling as Element;
  // 200 ms after the opening tap this is dropped, but it still sets the time of the last tap. The
  // next one comes 700 ms later and closes the dialog; the one at 1100 is again only 200 ms behind
  // and must not reach the button below.
  tap(beside, at, start + 200);
  expect(stack.top.kind).toBe('dialog');
  tap(beside, at, start + 900);
  expect(stack.top.kind).not.toBe('dialog');
  tap(screen.getByText('حذف').element(), at, start + 1100);
  expect(pressed).toEqual(['باز کردن']);
});

test('an impatient finger takes one thing away, not the next one too', async () => {
  const pressed: string[] = [];
  const names = ['حذف', 'حذف', 'حذف'];
  // The text is the same on all three, so only the description tells them apart: the first two are
  // compared with «رله» and «خازن» in their names. By the text alone, the second tap would pass as
  // doing the same.
  const { screen } = await renderPage(<Steps names={names} about={['رله', 'خازن']} pressed={pressed} />);
  dropHastyTaps(document.body);
  await userEvent.dblClick(screen.getByText('حذف'));
  expect(pressed).toEqual(['حذف']);
});

test('a finger goes on being impatient on a phone that counts no taps', async () => {
  const pressed: string[] = [];
  const { screen } = await renderPage(
    <Steps names={['افزودن', 'باز کردن', 'بستن', 'پایان']} pressed={pressed} />,
  );
  dropHastyTaps(document.body);
  const button = screen.getByRole('button');
  const start = performance.now() + 1000; // other tests have tapped before
  // Each pause runs from the tap before, even a dropped one: 200, 400 and 600 each follow by 200
  // ms and are dropped, though 600 is far from the first. 950 comes 350 ms after and counts. 1050
  // follows by only 100 ms and is still inside the button, which is 300 wide, but 190 pixels from
  // the last touch, so it counts too.
  for (const [after, place, brings] of [
    [0, 10, 'باز کردن'],
    [200, 10, 'باز کردن'],
    [400, 10, 'باز کردن'],
    [600, 10, 'باز کردن'],
    [950, 10, 'بستن'],
    [1050, 200, 'پایان'], // aimed anew
  ] as const) {
    const { x, y } = button.element().getBoundingClientRect();
    const at = { clientX: x + place, clientY: y + 10 };
    tap(button.element(), at, start + after);
    // Waits for the new step to be drawn, so that the next tap meets the button that has come and
    // not the old one.
    await expect.element(button).toHaveTextContent(brings);
  }
  expect(pressed).toEqual(['افزودن', 'باز کردن', 'بستن']);
});

test('quick taps on what goes on doing the same all count, and so do those on a label', async () => {
  const pressed: string[] = [];
  const { screen } = await renderPage(
    <>
      <Steps names={['بازگشت', 'بازگشت', 'خانه']} pressed={pressed} />
      <label>
        پیامک <input type="checkbox" />
      </label>
    </>,
  );
  dropHastyTaps(document.body);
  // The second button has another element but the same name, and neither has a description, so the
  // second tap counts.
  await userEvent.dblClick(screen.getByText('بازگشت'));
  expect(pressed).toEqual(['بازگشت', 'بازگشت']);
  // The browser follows a click on the label with one on its checkbox. Both are taken for the
  // label, so neither is dropped: the box is checked and then unchecked, where a lost second tap
  // would leave it checked.
  await userEvent.dblClick(screen.getByText('پیامک'));
  await expect.element(screen.getByRole('checkbox')).not.toBeChecked();
});

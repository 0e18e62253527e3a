/*
 * Checks where the focus goes when one step follows another. The first test presses through the
 * steps of a page with `useNextStep`; the second calls `readFrom` twice on one element, without
 * React.
 */
import { useRef, useState } from 'react';
import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { readFrom } from './read-from.ts';
import { renderPage } from './test-page.testing.tsx';
import { useNextStep } from './use-next-step.tsx';

function Steps() {
  // Undefined until the first press, which makes it 1.
  const [step, setStep] = useState<number>();
  // The `key` below makes a new element for each step; the ref already points to it when the
  // hook's layout effect runs.
  const place = useRef<HTMLDivElement>(null);
  useNextStep(place, step, `مرحله ${step}`);
  return (
    <>
      <button type="button" onClick={() => setStep((step ?? 0) + 1)}>
        ادامه
      </button>
      {step !== undefined && (
        <div key={step} ref={place}>
          <input aria-label={`پرسش ${step}`} />
        </div>
      )}
    </>
  );
}

test('the next step says its name, and the next key is its first field; the first one leaves the focus alone', async () => {
  const { screen } = await renderPage(<Steps />);
  const go = screen.getByText('ادامه');
  go.element().focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(screen.getByLabelText('پرسش 1')).toBeVisible();
  // From undefined to 1 is no next step, so the focus stays on the button, and the second Enter
  // presses it again.
  await expect.element(go).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(screen.getByRole('group', { name: 'مرحله 2' })).toHaveFocus();
  await userEvent.tab();
  await expect.element(screen.getByLabelText('پرسش 2')).toHaveFocus();
});

test('where one step follows the other in the same place, each name is said', () => {
  const place = document.createElement('div');
  document.body.append(place);
  onTestFinished(() => place.remove());
  const said: (string | null)[] = [];
  // An element that already has the focus fires no event when focused again, so the second name is
  // recorded only if the focus was given up in between. The name must also be set before the focus
  // arrives.
  place.addEventListener('focus', () => said.push(place.ariaLabel));
  readFrom(place, 'بازبینی');
  readFrom(place, 'تأیید نهایی');
  expect(said).toEqual(['بازبینی', 'تأیید نهایی']);
});

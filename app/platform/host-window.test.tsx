/*
 * Drives the dialogs in a browser and checks what each pending call settles to. Each question is
 * asked without awaiting it, since its promise settles only once the dialog ends. The open dialog
 * and the camera are module state, which the tests share.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { answerHostWindow } from './host-window.ts';

const question = { title: 'کدام؟', options: [{ value: 'a', label: 'اولی', note: 'the first' }] };
afterEach(() => answerHostWindow('close', null));

test('a question of the host is answered by a tap, or not at all', async () => {
  const answer = answerHostWindow('choose', question);
  await page.getByRole('button', { name: /اولی/ }).click();
  // Ending the dialog also resolves with null, but the first resolve, 'a', wins.
  expect(await answer).toBe('a');

  const pressed = vi.fn();
  window.addEventListener('keydown', pressed);
  const refused = answerHostWindow('choose', question);
  await userEvent.keyboard('{Escape}');
  expect(await refused).toBeNull();
  expect(pressed).not.toHaveBeenCalled();
  window.removeEventListener('keydown', pressed);

  // Opening the second dialog ends the first, which resolves `older` with null.
  const older = answerHostWindow('choose', question);
  const newer = answerHostWindow('choose', question);
  expect(await older).toBeNull();
  await answerHostWindow('close', null);
  expect(await newer).toBeNull();
});

test('a camera that the shopper closes sees nothing more', async () => {
  for (const leave of [
    () => page.getByRole('button', { name: 'بستن' }).click(),
    () => userEvent.keyboard('{Escape}'),
  ]) {
    const picture = answerHostWindow('look', null);
    // The dialog appears only after a dynamic import, so leaving must wait for it.
    await expect.element(page.getByRole('button', { name: /یک پنجرهٔ دیگر/ })).toBeVisible();
    await leave();
    expect(await picture).toBeNull();
    // The host may ask once more before it hears of that.
    expect(await answerHostWindow('look', null)).toBeNull();
    expect(page.getByRole('button', { name: /یک پنجرهٔ دیگر/ }).query()).toBeNull();
    // Forgets the closed camera; otherwise the next round's "look" would give null without opening
    // a dialog.
    await answerHostWindow('close', null);
  }
});

/*
 * Checks what becomes of the focus and of further presses while a control is busy, locked or at
 * its end. `Page` puts a button, a switch and a stepper into one form, and `Work` stands for a
 * task that lasts until the test calls `end`. The tests press keys instead of clicking, since
 * whoever uses a keyboard is lost when the focus goes.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { renderPage } from '../pages/test-page.testing.tsx';
import { Button } from './button.tsx';
import { IconButton } from './icon-button.tsx';
import { SwitchTile } from './list-tile.tsx';

/** Works on what was asked for until it is told to end. */
class Work {
  readonly asked: string[] = [];
  /**
   * Does nothing until `do` has run; each call of `do` then replaces it, so only the latest task
   * can be ended.
   */
  end: () => void = () => undefined;

  do(what: string): Promise<void> {
    this.asked.push(what);
    return new Promise((resolve) => {
      this.end = resolve;
    });
  }
}

function Page({ work }: { work: Work }) {
  const [busy, setBusy] = useState(false);
  const [step, setStep] = useState(1);
  // Both the button and the switch wait on this, so either one puts both out of use.
  const ask = async (what: string) => {
    setBusy(true);
    await work.do(what);
    setBusy(false);
  };
  return (
    <form onSubmit={() => work.asked.push('form')}>
      <Button type="submit" busy={busy} disabled={busy} onClick={() => void ask('message')}>
        ارسال
      </Button>
      <SwitchTile title="اعلان" checked={false} disabled={busy} onChange={() => void ask('notices')} />
      <IconButton icon="add" label="بعدی" ended={step === 3} onClick={() => setStep(step + 1)} />
      <p>{`گام ${step}`}</p>
    </form>
  );
}

async function open() {
  const work = new Work();
  const { screen } = await renderPage(<Page work={work} />);
  // Keeps the browser from leaving the page on submit; the form's own handler still notes `form`.
  document.querySelector('form')?.addEventListener('submit', (event) => event.preventDefault());
  return { work, screen };
}

test('a button that works keeps the focus, says so and takes no press', async () => {
  const { work, screen } = await open();
  const button = screen.getByRole('button', { name: 'ارسال' });
  button.element().focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(button).toHaveAccessibleDescription('در حال انجام');
  // Enter and space both press a button, and neither may get through while it is busy.
  await userEvent.keyboard('{Enter} ');
  await expect.element(button).toHaveFocus();
  // The click comes before the submit it causes, hence this order; a press let through would have
  // added more entries.
  expect(work.asked).toEqual(['message', 'form']);
  work.end();
  await expect.element(button).toBeEnabled();
  await expect.element(button).toHaveFocus();
});

test('a choice that was locked meanwhile has the focus again', async () => {
  const { work, screen } = await open();
  const choice = screen.getByRole('switch', { name: 'اعلان' });
  choice.element().focus();
  await userEvent.keyboard(' ');
  await expect.element(choice).toBeDisabled();
  // Unlike the busy button, the switch is truly disabled and loses the focus, so it has to be
  // given back.
  await expect.element(choice).not.toHaveFocus();
  work.end();
  await expect.element(choice).toHaveFocus();
});

test('a button that can lead no farther keeps the focus of whoever has come so far', async () => {
  const { screen } = await open();
  const next = screen.getByRole('button', { name: 'بعدی' });
  next.element().focus();
  // Two presses lead from step 1 to step 3; the other two must neither go on nor drop the focus.
  await userEvent.keyboard('{Enter}{Enter}{Enter}{Enter}');
  await expect.element(screen.getByText('گام 3')).toBeVisible();
  await expect.element(next).toHaveFocus();
});

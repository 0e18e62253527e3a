/*
 * Presses a button several times within one turn and holds its work open with promises that the
 * test settles itself. Because the view can't be drawn between the first two presses, the ref
 * inside `useTask` has to stop the second one, not the `disabled` attribute.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { useTask } from './use-task.tsx';

function Sender({ onSend }: { onSend: () => Promise<void> }) {
  const [isSending, send] = useTask(onSend);
  // `send` passes a failure of the work on to its caller; without this `catch` the rejection below
  // would go unhandled.
  return (
    <button type="button" disabled={isSending} onClick={() => send().catch(() => undefined)}>
      ارسال
    </button>
  );
}

test('two presses in a row do one thing; the next one counts once that is done, also after a failure', async () => {
  const sent: PromiseWithResolvers<void>[] = [];
  const send = () => {
    const sending = Promise.withResolvers<void>();
    sent.push(sending);
    return sending.promise;
  };
  const screen = await render(<Sender onSend={send} />);
  const button = screen.getByRole('button');
  const press = () => (button.element() as HTMLButtonElement).click();
  press();
  press();
  await expect.element(button).toBeDisabled();
  expect(sent.length).toBe(1);
  sent[0]?.reject(new Error('lost'));
  await expect.element(button).toBeEnabled();
  press();
  // No waiting is needed here: `run` calls the work before its first `await`.
  expect(sent.length).toBe(2);
});

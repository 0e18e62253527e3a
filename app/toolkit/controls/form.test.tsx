/*
 * Runs a real form through several failed checks and then a good one. The fields register with the
 * shared `checks` through `Form`, and the button outside the form calls `validate()`, which draws
 * the faults and later moves the focus. The wrapping `div` notes what is described to a reader at
 * each focus, so both order and timing are tested.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { renderPage } from '../pages/test-page.testing.tsx';
import { Button } from './button.tsx';
import { Form, useFieldFault } from './form.tsx';
import { FormChecks } from './form-checks.ts';
import { TextField } from './text-field.tsx';
import { TickField } from './tick-field.tsx';

const checks = new FormChecks();

function Field({ name }: { name: string }) {
  const [text, setText] = useState('');
  // Validity is computed from the current text, so the fault goes with the first typed letter,
  // without another press.
  const error = useFieldFault(() => (text === '' ? `${name} را وارد کنید.` : undefined));
  return <TextField label={name} required value={text} onChange={setText} error={error} />;
}

function Consent() {
  const [given, give] = useState(false);
  const error = useFieldFault(() => (given ? undefined : 'بدون آن ثبت نمی‌شود.'));
  return <TickField title="موافقم" required checked={given} onChange={give} error={error} />;
}

test('each press leads to the first wrong field, which says what is wrong with it', async () => {
  const heard: string[] = [];
  const { screen } = await renderPage(
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears where the focus is
    <div
      onFocus={({ target }) => {
        // Looked up at the very moment of focus: had the focus come before the error was drawn,
        // "nothing" would be noted instead of the text.
        const error = document.getElementById(target.getAttribute('aria-describedby') ?? '');
        if (target.matches('input')) heard.push(error?.textContent ?? 'nothing');
      }}
    >
      <Form checks={checks}>
        <Field name="نام" />
        <Field name="شهر" />
        <Consent />
      </Form>
      <Button onClick={() => checks.validate()}>ثبت</Button>
    </div>,
  );
  const press = () => screen.getByRole('button', { name: 'ثبت' }).click();
  const name = screen.getByRole('textbox', { name: 'نام', exact: true });
  await press();
  await expect.element(name).toHaveFocus();
  // Nothing was mended, yet the field must get the focus afresh, so the same text is expected
  // twice.
  await press();
  await expect.poll(() => heard).toEqual(['نام را وارد کنید.', 'نام را وارد کنید.']);
  await expect.element(name).toBeRequired();
  expect(screen.getByRole('alert').elements()).toEqual([]); // all at once they would say what belongs to none

  // Types wherever the focus is, so the check of the focus before it has to come first.
  await userEvent.keyboard('سارا');
  await press();
  await expect.element(screen.getByRole('textbox', { name: 'شهر' })).toHaveFocus();
  await userEvent.keyboard('یزد');
  await press();
  const consent = screen.getByRole('checkbox', { name: 'موافقم', exact: true });
  await expect.element(consent).toHaveFocus();
  await expect.element(consent).toHaveAccessibleDescription('بدون آن ثبت نمی‌شود.');
  await userEvent.keyboard(' ');
  expect(checks.validate()).toBe(true);
});

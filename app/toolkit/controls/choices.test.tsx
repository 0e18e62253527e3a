/*
 * Checks the controls that choose among values: switch and checkbox rows, radio buttons, segments,
 * a drop-down and tabs. Most tests wrap them in `WithValue`, which holds the value and hands it
 * back with a setter, so that a choice goes all the way round and is seen in the control again.
 * Controls are found by role and accessible name, so the tests fail as well when a label is no
 * longer tied to its control.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { renderPage } from '../pages/test-page.testing.tsx';
import { CheckboxTile, RadioTile, SwitchTile } from './list-tile.tsx';
import { RadioGroup } from './radio.tsx';
import { SegmentedButton } from './segmented-button.tsx';
import { Select } from './select.tsx';
import { Tabs } from './tabs.tsx';
import { WithValue } from './test-value.testing.tsx';

test('a row is switched wherever it is touched, and its title is the name of the switch', async () => {
  const { screen } = await renderPage(
    <WithValue start={false}>
      {(on, setOn) => (
        <>
          <SwitchTile title="صدای لمس" subtitle="مطابق سیستم" checked={on} onChange={setOn} />
          <CheckboxTile title="می‌پذیرم" checked={on} disabled onChange={setOn} />
        </>
      )}
    </WithValue>,
  );
  // Touches the subtitle, not the switch, to show that the whole row answers.
  await screen.getByText('مطابق سیستم').click();
  const control = screen.getByRole('switch', { name: 'صدای لمس', exact: true });
  await expect.element(control).toBeChecked();
  // The subtitle must be the description and not part of the name, which is why the name above is
  // matched exactly.
  await expect.element(control).toHaveAccessibleDescription('مطابق سیستم');
  await expect.element(screen.getByRole('checkbox', { name: 'می‌پذیرم' })).toBeDisabled();
});

test('one of several is chosen, by touch and by arrow', async () => {
  const { screen } = await renderPage(
    <WithValue start="post">
      {(method, setMethod) => (
        <>
          <RadioGroup label="روش ارسال" value={method} onChange={setMethod}>
            <RadioTile value="post" title="پست" />
            <RadioTile value="courier" title="پیک" />
          </RadioGroup>
          <SegmentedButton
            label="روش"
            segments={[
              { value: 'post', label: 'با پست' },
              { value: 'courier', label: 'با پیک' },
            ]}
            value={method}
            onChange={setMethod}
          />
        </>
      )}
    </WithValue>,
  );
  // Without `exact` the label of the second segment, which contains this word, would match too.
  await screen.getByText('پیک', { exact: true }).click();
  // The segments share their value with the radio group, so a choice in one must show in the
  // other.
  await expect.element(screen.getByRole('radio', { name: 'با پیک' })).toBeChecked();
  // The focus is on the second radio after the click, so the arrow goes back to the first, `post`.
  await userEvent.keyboard('{ArrowUp}');
  await expect.element(screen.getByRole('radio', { name: 'با پست' })).toBeChecked();
});

test('a drop-down opens on its present value and gives the chosen one', async () => {
  const chosen: string[] = [];
  const items = [
    { value: 'system', label: 'خودکار' },
    { value: 'light', label: 'روشن' },
    { value: 'dark', label: 'تیره' },
  ];
  const { screen, device } = await renderPage(
    <WithValue start="dark" log={chosen}>
      {(mode, setMode) => <Select label="حالت نمایش" items={items} value={mode} onChange={setMode} />}
    </WithValue>,
  );
  const field = screen.getByRole('combobox', { name: 'حالت نمایش' });
  await expect.element(field).toHaveTextContent('تیره');
  await field.click();
  // The list opens with the focus on the present value, so arrows start from there and not from
  // the top.
  await expect.element(screen.getByRole('option', { name: 'تیره' })).toHaveFocus();
  // True says that the press of back was used up, here to close the list. It must choose nothing,
  // which the log at the end confirms: it holds `light` alone.
  expect(device.back()).toBe(true);
  await expect.element(screen.getByRole('option', { name: 'تیره' })).not.toBeInTheDocument();
  await field.click();
  await screen.getByRole('option', { name: 'روشن' }).click();
  await expect.element(field).toHaveTextContent('روشن');
  expect(chosen).toEqual(['light']);
});

test('arrows lead through tabs in the direction of reading', async () => {
  // The index becomes the value, so the tabs are 0, 1 and 2.
  const tabs = ['تماس', 'درباره', 'نشانی'].map((label, value) => ({ value, label }));
  const { screen } = await renderPage(
    <WithValue start={0}>
      {(part, setPart) => <Tabs label="بخش‌ها" tabs={tabs} value={part} onChange={setPart} />}
    </WithValue>,
  );
  await screen.getByRole('tab', { name: 'تماس' }).click();
  // Persian reads from right to left, so left means onward: from 0 to 1.
  await userEvent.keyboard('{ArrowLeft}');
  await expect.element(screen.getByRole('tab', { name: 'درباره' })).toHaveAttribute('aria-selected', 'true');
  // Right goes back from 1 to 0, and once more round the end to 2.
  await userEvent.keyboard('{ArrowRight}{ArrowRight}');
  await expect.element(screen.getByRole('tab', { name: 'نشانی' })).toHaveFocus();
});

test('a drop-down that goes on ends inside an entry, so that it does not look finished', async () => {
  // Enough entries that the list cannot show them all and has to scroll.
  const items = Array.from({ length: 31 }, (_, value) => ({ value, label: `استان ${value}` }));
  const { screen } = await renderPage(
    <Select label="استان" items={items} value={undefined} onChange={() => undefined} />,
  );
  await screen.getByRole('combobox').click();
  const entries = screen.getByRole('option');
  await expect.element(entries.first()).toBeVisible();
  // True when the panel's lower edge cuts an entry at least 10 pixels from both its ends. For an
  // entry from 300 to 348, an edge at 320 counts, but one at 345 does not, as it lies beyond 338
  // and the entry would look whole.
  const isCut = () => {
    const panel = entries.first().element().closest('[role=listbox]')?.parentElement;
    const end = panel?.getBoundingClientRect().bottom ?? 0;
    const places = entries.elements().map((entry) => entry.getBoundingClientRect());
    return places.some(({ top, bottom }) => top + 10 < end && end < bottom - 10);
  };
  // Polled, because the panel may not have its final size when the first entry becomes visible.
  await expect.poll(isCut).toBe(true);
});

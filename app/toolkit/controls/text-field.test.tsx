/*
 * Exercises the text fields in a browser, with key presses for plain typing and hand-made events
 * for a composition. Where the text has to change, showField wraps a TextField in WithValue, so an
 * edit runs through the formatters, comes back as the new value and is noted in a log. The other
 * tests hold the value fixed and ignore changes, since they look at names, layout, focus or
 * errors.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { IconButton } from './icon-button.tsx';
import { ListTile } from './list-tile.tsx';
import { SearchField } from './search-field.tsx';
import { WithValue } from './test-value.testing.tsx';
import { TextArea, TextField } from './text-field.tsx';
import { latinDigitsInput, type TextFormatter } from './text-formatter.ts';

/**
 * The returned `texts` is the live log: it goes on filling while the test types. `field` is the
 * bare element, so value and caret can be read at once.
 */
async function showField(start: string, formatters: readonly TextFormatter[]) {
  const texts: string[] = [];
  const screen = await render(
    <WithValue start={start} log={texts}>
      {(text, setText) => <TextField label="شناسه" value={text} onChange={setText} formatters={formatters} />}
    </WithValue>,
  );
  const field = screen.getByLabelText('شناسه').element() as HTMLInputElement;
  // Keys go to whatever has the focus, so the field needs it before a test types.
  field.focus();
  return { field, texts };
}

// A Persian 1 and an Arabic-Indic 2 go in after «AB-». Each is folded in its own edit, so the log
// shows «AB-199» before «AB-1299», and the caret moves from 3 to 5.
test('digits are folded where they are typed, and the caret stays there', async () => {
  const { field, texts } = await showField('AB-99', [latinDigitsInput]);
  field.setSelectionRange(3, 3);
  await userEvent.keyboard('۱٢');
  expect(field.value).toBe('AB-1299');
  expect([field.selectionStart, field.selectionEnd]).toEqual([5, 5]);
  // Had the caret jumped to the end, this key would give «AB-12993».
  await userEvent.keyboard('3');
  expect(field.value).toBe('AB-12399');
  expect(texts).toEqual(['AB-199', 'AB-1299', 'AB-12399']);
});

test('a field is called by its name alone, whatever buttons stand in it', async () => {
  const screen = await render(
    <TextField
      label="کد تخفیف"
      helper="اختیاری"
      value=""
      onChange={() => undefined}
      suffix={<IconButton icon="close" label="پاک کردن" />}
    />,
  );
  const field = screen.getByRole('textbox');
  // The match is exact, so the label of the button in `suffix` would fail it if it leaked into the
  // name.
  await expect.element(field).toHaveAccessibleName('کد تخفیف');
  await expect.element(field).toHaveAccessibleDescription('اختیاری');
});

test('a long text without a space does not make a page wider than the phone', async () => {
  const link = `https://example.com/${'part'.repeat(50)}`;
  const screen = await render(
    <div style={{ display: 'grid', inlineSize: 300 }}>
      {[TextField, TextArea].map((Field) => (
        <Field key={Field.name} label="پیوند" value={link} onChange={() => undefined} />
      ))}
      <ListTile title={link} />
    </div>,
  );
  // The 220 unbroken characters sit in a grid 300 pixels wide; scrollWidth also counts content
  // that overflows, so a text that doesn't wrap shows up here.
  const widths = [...(screen.container.firstElementChild?.children ?? [])].map((part) => part.scrollWidth);
  expect(Math.max(...widths)).toBeLessThan(360);
});

test('codes and names are not underlined as misspelt', async () => {
  const screen = await render(
    <TextField label="کد تخفیف" value="WINTERR" onChange={() => undefined} spellCheck={false} />,
  );
  // Reads the property and not the attribute: it turns false only if the word «false» reached the
  // element, which `spelling` sees to.
  expect(screen.getByRole('textbox').element()).toHaveProperty('spellcheck', false);
});

test('a word that the keyboard is still composing is left alone until it is done', async () => {
  const { field, texts } = await showField('', [latinDigitsInput]);
  compose(field, 'compositionstart', 'پلاک ۱');
  compose(field, 'input', 'پلاک ۱۲');
  // `latinDigitsInput` returns an edit unchanged while `isComposing` is set, so the Persian digits
  // must still stand here.
  expect(field.value).toBe('پلاک ۱۲');
  field.dispatchEvent(new CompositionEvent('compositionend', { bubbles: true, data: 'پلاک ۱۲' }));
  // The end of the composition formats the text once more, now with `isComposing` false. The new
  // value comes back through a render, hence the polling.
  await expect.poll(() => field.value).toBe('پلاک 12');
  expect(texts.at(-1)).toBe('پلاک 12');
});

function compose(field: HTMLInputElement, type: 'compositionstart' | 'input', text: string) {
  // As the browser does it: React must not see that a script wrote the text.
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, text);
  field.dispatchEvent(
    type === 'input'
      ? new InputEvent('input', { bubbles: true, isComposing: true, data: text })
      : new CompositionEvent(type, { bubbles: true, data: text }),
  );
}

test('the key that searches puts the keyboard away from what was found', async () => {
  const screen = await render(<SearchField hint="جستجو" value="برد" onChange={() => undefined} />);
  // Without the focus to begin with, the last check would pass even if Enter did nothing.
  await screen.getByRole('searchbox').click();
  await userEvent.keyboard('{Enter}');
  await expect.element(screen.getByRole('searchbox')).not.toHaveFocus();
});

test('an error is tied to its field and announced', async () => {
  const screen = await render(
    <TextField
      label="پورت"
      value="۰"
      onChange={() => undefined}
      helper="۱ تا ۶۵۵۳۵"
      error="پورت نادرست است"
    />,
  );
  const field = screen.getByLabelText('پورت');
  await expect.element(field).toHaveAttribute('aria-invalid', 'true');
  // The error takes the place of the helper in the description; both together would not match.
  await expect.element(field).toHaveAccessibleDescription('پورت نادرست است');
  await expect.element(screen.getByRole('alert')).toBeVisible();
});

import { type ReactNode, useState } from 'react';
import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ValueNotifier } from '../../base/change-notifier.ts';
import { ZvQuantity } from '../../design/product/quantity.tsx';
import { Button } from '../controls/button.tsx';
import { HastyFinger } from '../gestures/test-finger.testing.ts';
import { showDialog } from '../overlays/dialog.tsx';
import { renderPage } from '../pages/test-page.testing.tsx';
import { useListenable } from '../use-listenable.tsx';
import { judgeTaps } from './judge-taps.ts';

const place = {
  position: 'fixed',
  insetInlineStart: 0,
  insetBlockEnd: 0,
  inlineSize: 300,
  blockSize: 48,
} as const;

const topPlace = { position: 'fixed', insetInline: 0, insetBlockStart: 0, blockSize: 700 } as const;

async function open(view: ReactNode) {
  onTestFinished(judgeTaps());
  return { finger: new HastyFinger(), ...(await renderPage(view)) };
}

const pressedPlaces: string[] = [];

/** A button that tells when it is pressed. */
function Place({ name, product }: { name: string; product?: number }) {
  return (
    <button type="button" style={topPlace} data-product={product} onClick={() => pressedPlaces.push(name)}>
      {name}
    </button>
  );
}

/** A page that shows what it is given. */
function Shown({ content }: { content: ValueNotifier<ReactNode> }) {
  return (
    <div data-testid="shown" style={{ blockSize: 700 }}>
      {useListenable(content, ({ value }) => value)}
    </div>
  );
}

/** One button after the other in the same place. */
function Steps({
  names,
  keeps = false,
  pressed,
}: {
  names: readonly string[];
  /** It stays one element and only changes what it means. */
  keeps?: boolean;
  pressed: string[];
}) {
  const [step, setStep] = useState(0);
  const press = () => {
    pressed.push(names[step] ?? '');
    setStep(step + 1);
  };
  return (
    <button key={keeps ? '' : step} type="button" style={place} onClick={press}>
      {names[step]}
    </button>
  );
}

test.each([
  ['another control comes in its place', { names: ['ادامه', 'مرحله قبل'] }],
  ['one of the same name comes, for the next thing', { names: ['حذف', 'حذف', 'حذف'] }],
  ['the control stays and means something else', { names: ['ادامه', 'ثبت سفارش'], keeps: true }],
  ['it does the opposite', { names: ['ادامه دریافت', 'توقف', 'ادامه دریافت'], keeps: true }],
])('of an impatient finger only the first tap counts where %s', async (_, steps) => {
  const pressed: string[] = [];
  const { finger, screen } = await open(<Steps {...steps} pressed={pressed} />);
  const button = screen.getByRole('button');
  await finger.tap(button);
  // Each tap makes it blind anew, also on a phone that counts no taps.
  for (const after of [100, 200, 280, 280]) await finger.again(after);
  expect(pressed).toEqual(steps.names.slice(0, 1));
  await finger.tap(button);
  expect(pressed).toEqual(steps.names.slice(0, 2));
});

test('a second tap does not count either where somebody taps everything twice, a third one does', async () => {
  const pressed: string[] = [];
  const { finger, screen } = await open(<Steps names={['بعدی', 'بعدی', 'شروع']} pressed={pressed} />);
  await finger.tap(screen.getByRole('button'));
  await finger.again(500);
  expect(pressed).toHaveLength(1);
  await finger.again(500);
  expect(pressed).toHaveLength(2);
});

test('two clicks of a mouse that belong together are one, two that do not are two', async () => {
  const pressed: string[] = [];
  const { screen } = await open(<Steps names={['ادامه', 'ثبت', 'پایان']} pressed={pressed} />);
  await userEvent.dblClick(screen.getByRole('button'));
  expect(pressed).toEqual(['ادامه']);
  await userEvent.click(screen.getByRole('button'));
  expect(pressed).toEqual(['ادامه', 'ثبت']);
});

/** A button that is what the shop's last answer makes of it. */
function Answered({
  answer,
  pressed,
}: {
  answer: ValueNotifier<{ readonly name: string; readonly disabled?: boolean; readonly decisive?: boolean }>;
  pressed: string[];
}) {
  const { name, ...rest } = useListenable(answer, ({ value }) => value);
  return (
    <Button {...rest} style={place} onClick={() => pressed.push(name)}>
      {name}
    </Button>
  );
}

test('taps on a button that is disabled meanwhile keep the one after the answer from counting', async () => {
  const pressed: string[] = [];
  const answer = new ValueNotifier<{ name: string; disabled?: boolean }>({ name: 'ارسال' });
  const { finger, screen } = await open(<Answered answer={answer} pressed={pressed} />);
  const button = screen.getByRole('button');
  await finger.tap(button);
  answer.value = { name: 'ارسال', disabled: true };
  await expect.element(button).toBeDisabled();
  for (let tap = 0; tap < 5; tap++) await finger.again(110);
  answer.value = { name: 'ارسال' };
  await expect.element(button).toBeEnabled();
  await finger.again(110);
  expect(pressed).toEqual(['ارسال']);
  await finger.tap(button);
  expect(pressed).toEqual(['ارسال', 'ارسال']);
});

test('taps in different places are meant, however soon they come', async () => {
  const pressed: number[] = [];
  const { finger, screen } = await open(
    <div style={{ display: 'flex' }}>
      {[0, 1].map((tile) => (
        <button
          key={tile}
          type="button"
          style={{ inlineSize: 48, blockSize: 48 }}
          onClick={() => pressed.push(tile)}
        >
          {`پسندیدن ${tile}`}
        </button>
      ))}
    </div>,
  );
  const [first, second] = screen.getByRole('button').elements();
  if (!first || !second) throw new Error('There are two');
  await finger.tap(first, { at: 1000 });
  await finger.tap(second, { at: 1100 });
  await finger.tap(first, { at: 1200 });
  expect(pressed).toEqual([0, 1, 0]);
});

test.each([
  ['a box to tick', <input key="" type="checkbox" style={place} />],
  [
    'the label of a box',
    <label key="" style={place}>
      پیامک <input type="checkbox" />
    </label>,
  ],
  ['a chip', <button key="" type="button" aria-pressed={false} style={place} />],
  ['a heart', <button key="" type="button" data-repeats style={place} />],
])('%s takes each quick tap', async (_, control) => {
  const { finger, screen } = await open(<div data-testid="shown">{control}</div>);
  const touched = screen.getByTestId('shown').element().firstElementChild;
  if (!touched) throw new Error('There is one');
  let presses = 0;
  (touched.querySelector('input') ?? touched).addEventListener('click', () => presses++);
  await finger.tap(touched);
  for (let tap = 0; tap < 3; tap++) await finger.again(100);
  expect(presses).toBe(4);
});

/** Products with their quantities: when one goes, the next comes up in its place. */
function Cart({ lines }: { lines: ValueNotifier<readonly number[]> }) {
  return useListenable(lines, ({ value }) => value).map((quantity, line) => (
    <ZvQuantity
      // biome-ignore lint/suspicious/noArrayIndexKey: a list hands its rows on to the next line
      key={line}
      quantity={quantity}
      onChanged={(next) => {
        lines.value = next === 0 ? lines.value.toSpliced(line, 1) : lines.value.with(line, next);
      }}
    />
  ));
}

test('an impatient finger takes one product out of the cart, and not the next one along', async () => {
  const lines = new ValueNotifier<readonly number[]>([2, 1, 1]);
  const { finger, screen } = await open(<Cart lines={lines} />);
  await finger.tap(screen.getByRole('button', { name: 'کاهش تعداد' }));
  for (let tap = 0; tap < 3; tap++) await finger.again(350);
  expect(lines.value).toEqual([1, 1, 1]);
  await finger.again(900);
  for (let tap = 0; tap < 3; tap++) await finger.again(350);
  expect(lines.value).toEqual([1, 1]);
});

/** A button that gives way to something else. */
function GivesWay({ to }: { to: ReactNode }) {
  const [isPressed, setPressed] = useState(false);
  if (isPressed) return to;
  return (
    <button type="button" style={place} onClick={() => setPressed(true)}>
      ادامه
    </button>
  );
}

test('one more tap does not take the keyboard from the field that the first one has brought', async () => {
  const next = (
    <>
      <input aria-label="کد" ref={(field) => field?.focus()} />
      <p style={place}>کد را وارد کنید</p>
    </>
  );
  const { finger, screen } = await open(<GivesWay to={next} />);
  await finger.tap(screen.getByRole('button'));
  const field = screen.getByRole('textbox');
  await expect.element(field).toHaveFocus();
  await finger.again(150);
  await expect.element(field).toHaveFocus();
  await finger.again(900);
  await expect.element(field).not.toHaveFocus();
});

test('a field that comes in the place of a button is entered by a tap that is meant, and by quick ones then', async () => {
  const { finger, screen } = await open(<GivesWay to={<input aria-label="طبقه" style={place} />} />);
  await finger.tap(screen.getByRole('button'));
  const field = screen.getByRole('textbox');
  await expect.element(field).toBeVisible();
  await finger.again(150);
  await expect.element(field).not.toHaveFocus();
  let taps = 0;
  field.element().addEventListener('click', () => taps++);
  await finger.again(900);
  await finger.again(150);
  await expect.element(field).toHaveFocus();
  expect(taps).toBe(2);
});

test('a dialog that an impatient finger has opened stays open, and closes without a press on what lies under it', async () => {
  const pressed: string[] = [];
  const { finger, screen, stack } = await open(<Steps names={['باز کردن', 'حذف']} pressed={pressed} />);
  await finger.tap(screen.getByRole('button'));
  void showDialog(stack, { label: 'پرسش', view: () => 'بله؟' });
  await expect.poll(() => [stack.top.kind, stack.top.phase]).toEqual(['dialog', 'shown']);
  await finger.again(200);
  expect(stack.top.kind).toBe('dialog');
  await finger.again(900);
  expect(stack.top.kind).not.toBe('dialog');
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
  await finger.again(200);
  expect(pressed).toEqual(['باز کردن']);
});

test('what decides something is not pressed by a finger that taps on evenly, but after a rest', async () => {
  const pressed: string[] = [];
  const answer = new ValueNotifier<{ name: string; decisive?: boolean }>({ name: 'بازبینی' });
  const { finger, screen } = await open(<Answered answer={answer} pressed={pressed} />);
  const button = screen.getByRole('button');
  await finger.tap(button);
  answer.value = { name: 'ثبت تغییر', decisive: true };
  await expect.element(button).toHaveTextContent('ثبت تغییر');
  for (let tap = 0; tap < 3; tap++) await finger.again(450);
  expect(pressed).toEqual(['بازبینی']);
  await finger.again(900);
  expect(pressed).toEqual(['بازبینی', 'ثبت تغییر']);
});

test.each<[string, { from: ReactNode; to: ReactNode }, readonly string[]]>([
  ['a control that comes where nothing was', { from: 'در راه', to: <Place name="افزودن" /> }, []],
  [
    'a control that comes in the place of another',
    { from: <Place key="1" name="بعدی" />, to: <Place key="2" name="خرید" /> },
    [],
  ],
  [
    'a tile that is given another product',
    { from: <Place name="رله" product={1} />, to: <Place name="خازن" product={2} /> },
    [],
  ],
  ['a control that is only drawn anew', { from: <Place name="۱" />, to: <Place name="۲" /> }, ['۲']],
])('a finger that is still down does not press %s', async (_, { from, to }, expected) => {
  pressedPlaces.length = 0;
  const shown = new ValueNotifier(from);
  const { finger, screen } = await open(<Shown content={shown} />);
  const place = screen.getByTestId('shown').element();
  const change = () => {
    shown.value = to;
  };
  window.addEventListener('pointerdown', change, { capture: true, once: true });
  await finger.tap(place);
  expect(pressedPlaces).toEqual(expected);
  await finger.tap(place);
  expect(pressedPlaces).toHaveLength(expected.length + 1);
});

test('no line of the cart takes a tap as long as it moves up to where another one was', async () => {
  const pressed: string[] = [];
  const line = (name: string) => (
    <div data-product={name}>
      <button type="button" style={{ blockSize: 48 }} onClick={() => pressed.push(name)}>
        {name}
      </button>
    </div>
  );
  const lines = (isLeaving: boolean) => (
    <>
      {line('۱')}
      <div data-leaving={isLeaving || undefined}>۲</div>
      {line('۳')}
    </>
  );
  const shown = new ValueNotifier<ReactNode>(lines(true));
  const { finger, screen } = await open(<Shown content={shown} />);
  const tapBoth = async () => {
    for (const name of ['۱', '۳']) await finger.tap(screen.getByRole('button', { name }));
  };
  await tapBoth();
  expect(pressed).toEqual(['۱']);
  shown.value = lines(false);
  await expect.poll(() => document.querySelector('[data-leaving]')).toBeNull();
  await tapBoth();
  expect(pressed).toEqual(['۱', '۱', '۳']);
});

test('what decides something is not pressed before it can be read, but by keys at once', async () => {
  const pressed: string[] = [];
  const answer = new ValueNotifier<{ name: string; decisive?: boolean }>({ name: 'ادامه' });
  const { finger, screen } = await open(<Answered answer={answer} pressed={pressed} />);
  const button = screen.getByRole('button');
  for (const [name, x] of [
    ['ثبت سفارش', 50],
    ['پرداخت', 150],
  ] as const) {
    const at = performance.now() + 300;
    answer.value = { name, decisive: true };
    await expect.element(button).toHaveTextContent(name);
    await finger.tap(button, { x, at });
    expect(pressed).toEqual([]);
  }
  (button.element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter}');
  expect(pressed).toEqual(['پرداخت']);
  await finger.tap(button);
  expect(pressed).toEqual(['پرداخت', 'پرداخت']);
});

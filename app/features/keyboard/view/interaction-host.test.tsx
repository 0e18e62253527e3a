/*
 * Drives the keyboard host with real key presses in a browser and looks at what moved, what got
 * the focus and which callbacks ran. open() mounts a view inside the host on a page stack and
 * hands back the stack, the recorded searches and a reader for scroll offsets. The tests cover
 * arrow scrolling, F6 between regions, F2 for search and the page keys, and above all when the
 * host must keep out of the way. One arrow step is 56 pixels, on which the expected offsets rest.
 */
import { useEffect } from 'react';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { ZvToastHost } from '../../../design/toasts/toast-host.tsx';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { dialogRoute } from '../../../toolkit/overlays/dialog.tsx';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../../toolkit/test-device.testing.ts';
import { closePages } from './close-pages.ts';
import { ZvInteractionHost } from './interaction-host.tsx';
import { ProductKeyboardScope } from './product-keyboard-scope.tsx';

const tall = { blockSize: 3000 };

async function open(view: React.ReactNode) {
  const searches: string[] = [];
  const host = (enabled: boolean) => (pages: React.ReactNode) => (
    <ZvInteractionHost enabled={enabled} onSearch={() => searches.push('search')}>
      {pages}
    </ZvInteractionHost>
  );
  // Most tests read the offset right after the key press without polling, so a step has to land at
  // once. The device is given the same setting.
  document.documentElement.toggleAttribute('data-reduced-motion', true);
  const page = await renderPage(view, new TestDevice({ reducedMotion: true }), host(true));
  const offset = (name: string) => page.screen.getByTestId(name).element().scrollTop;
  return { ...page, searches, offset };
}

/**
 * Three boxes may scroll, one inside the other, but the innermost has no overflow. The arrows must
 * pass over it and move 'inner', while 'outer' stays put.
 */
const lists = (
  <div data-testid="outer" style={{ blockSize: '100%', overflowY: 'auto' }}>
    <div style={{ ...tall, paddingBlockStart: 200 }}>
      <input aria-label="جستجو" />
      <div data-testid="inner" style={{ blockSize: 400, overflowY: 'auto' }}>
        {/* All of it fits: there is nothing to scroll. */}
        <div style={{ ...tall, overflowY: 'auto' }} />
      </div>
    </div>
  </div>
);

test('the arrows scroll the innermost list in the middle of the screen, and never past its ends', async () => {
  const { offset } = await open(lists);
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowDown}{ArrowUp}');
  // Three steps down and one up leave two steps of 56, which is 112.
  expect([offset('inner'), offset('outer')]).toEqual([112, 0]);
  // Three steps up from 112 would end at -56. The list stops at 0, and the rest is not handed on
  // to the outer one.
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{ArrowUp}');
  expect([offset('inner'), offset('outer')]).toEqual([0, 0]);
});

test('a step takes a moment, and held keys add up', async () => {
  const { screen, offset } = await open(lists);
  // Only after open(), which has just switched the motion off.
  document.documentElement.toggleAttribute('data-reduced-motion', false);
  await userEvent.keyboard('{ArrowDown}');
  await expect.poll(() => offset('inner')).toBe(56);
  const list = screen.getByTestId('inner').element() as HTMLElement;
  await expect.poll(() => list.style.scrollSnapType).toBe(''); // the step has ended
  // Set by hand only once the step is over, since a running one could still write its own
  // position. The next step must start from here: 1000 and 56 make 1056.
  list.scrollTop = 1000;
  await expect.poll(() => offset('inner')).toBe(1000);
  await userEvent.keyboard('{ArrowDown}');
  await expect.poll(() => offset('inner')).toBe(1056);
});

test('one key leads from the middle of a list to the bar below it, and back', async () => {
  const { screen } = await open(
    <>
      <button type="button">کالا</button>
      <button type="button">کالای دیگر</button>
      <nav>
        <button type="button">خانه</button>
        <button type="button" aria-current="page">
          جستجو
        </button>
      </nav>
    </>,
  );
  // Exact, because the first product's name is also the beginning of the second one's.
  const button = (name: string) => screen.getByRole('button', { name, exact: true });
  await userEvent.click(button('کالا'));
  await userEvent.keyboard('{F6}');
  // The focus goes to the button marked as the current page, not to the first one in the bar.
  await expect.element(button('جستجو')).toHaveFocus();
  await userEvent.keyboard('{F6}');
  await expect.element(button('کالا')).toHaveFocus();
});

test('keys that somebody else has a use for are left alone', async () => {
  const { screen, stack, searches, offset } = await open(lists);
  // Three reasons to stay silent follow one another: a held Shift, the focus in a text field and
  // an open dialog.
  await userEvent.keyboard('{Shift>}{ArrowDown}{F2}{/Shift}');
  await userEvent.click(screen.getByLabelText('جستجو'));
  await userEvent.keyboard('{ArrowDown}{F2}');
  expect([offset('inner'), searches]).toEqual([0, []]);
  // Without this the text field would still hold the keys back, and the dialog would prove
  // nothing.
  (document.activeElement as HTMLElement).blur();
  const dialog = stack.open(dialogRoute({ label: 'پرسش', view: () => 'متن' }));
  await expect.element(screen.getByRole('dialog')).toBeVisible();
  // Takes the focus out of the dialog as well: its being open must be enough.
  (document.activeElement as HTMLElement).blur();
  await userEvent.keyboard('{ArrowDown}{F2}');
  expect([offset('inner'), searches]).toEqual([0, []]);
  dialog.close();
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
  // The same key works again once the dialog is gone, so the silence before came from the dialog
  // and not from a dead host.
  await userEvent.keyboard('{F2}');
  expect(searches).toEqual(['search']);
});

test('a control that the shopper has just used keeps only the keys that it needs', async () => {
  const { screen, searches, offset } = await open(
    <>
      <input type="checkbox" aria-label="فقط موجود" />
      <input type="radio" name="sort" aria-label="ارزان‌ترین" />
      <button type="button" aria-haspopup="dialog">
        مدل‌ها
      </button>
      {lists}
    </>,
  );
  const controls = [
    screen.getByLabelText('فقط موجود'),
    screen.getByLabelText('ارزان‌ترین'),
    screen.getByText('مدل‌ها'),
  ];
  const offsets: number[] = [];
  for (const control of controls) {
    await control.click();
    await userEvent.keyboard('{F2}{ArrowDown}');
    offsets.push(offset('inner'));
  }
  // F2 searches from all three. The checkbox and the button let the arrow through, a step of 56
  // each; the radio button needs arrows for its own choice, so the offset stays at 56 there.
  expect([searches.length, offsets]).toEqual([3, [56, 56, 112]]);
});

function Message() {
  const context = useViewContext();
  // With void the effect returns undefined; React would take any other result for a cleanup
  // function.
  useEffect(() => void ZvToast.show(context, 'به سبد اضافه شد.'), [context]);
  return lists;
}

test('a message on the screen is in no key’s way', async () => {
  const { screen, searches, offset } = await open(
    <ZvToastHost clock={new FakeClock()}>
      <Message />
    </ZvToastHost>,
  );
  await expect.element(screen.getByText('به سبد اضافه شد.')).toBeVisible();
  await userEvent.keyboard('{ArrowDown}{F2}');
  expect([offset('inner'), searches]).toEqual([56, ['search']]);
});

test('the page keys lead through the products of the page on top', async () => {
  const pressed: string[] = [];
  const { stack } = await open(
    <ProductKeyboardScope enabled onPageDown={() => pressed.push('next')}>
      <p>محصول</p>
    </ProductKeyboardScope>,
  );
  // Page up has no handler here and must pass without effect, so one entry is expected from two
  // keys.
  await userEvent.keyboard('{PageUp}{PageDown}');
  expect(pressed).toEqual(['next']);
  const above = stack.open({ view: () => 'صفحه' });
  // The scope is still mounted, but its page is covered now, so the key must not reach it.
  await userEvent.keyboard('{PageDown}');
  expect(pressed).toEqual(['next']);

  // A search first closes what is open, unless a page wants to stay.
  const leave = above.guard(() => true);
  // The guard keeps the upper page open, so it is still active after the attempt to go back, and
  // closePages gives up instead of trying for ever.
  expect(closePages(stack)).toBe(false);
  leave();
  // With the guard lifted the same call succeeds and leaves the first page alone on the stack.
  expect([closePages(stack), stack.routes.length]).toEqual([true, 1]);
});

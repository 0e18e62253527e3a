/*
 * Drives the menus of objects in a real browser page, by finger, mouse and keyboard, and checks
 * which actions run. The region tests write haptic cues, chosen labels and clicks that reach the
 * object into one log, so that a single comparison shows both what happened and in which order.
 * `stack.canPop` tells whether a menu is open, since the page under test is otherwise alone on its
 * stack. The last test goes from the menu button through the link actions to the clipboard and
 * share sheet of a test device.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { WithValue } from '../../toolkit/controls/test-value.testing.tsx';
import { renderPage } from '../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../toolkit/test-device.testing.ts';
import { ZvToastHost } from '../toasts/ready-toast-host.testing.ts';
import { useViewContext } from '../use-view-context.tsx';
import { copyObjectText } from './copy-object-text.ts';
import { objectLinkActions, type ZvObjectAction } from './object-action.tsx';
import { ZvObjectMenuButton } from './object-menu-button.tsx';
import { ZvObjectRegion } from './object-region.tsx';
import '../theme/theme.css';

type RegionProps = Partial<Parameters<typeof ZvObjectRegion>[0]>;

/**
 * `props` come after the defaults, so a test can replace the actions or the feedback. The button
 * inside logs its own click, which shows when a press got through to the object.
 */
async function openRegion(labels: readonly string[], props: RegionProps = {}) {
  const log: string[] = [];
  const actions = labels.map((label) => ({
    label,
    icon: 'link' as const,
    onSelected: () => void log.push(label),
  }));
  const { screen, stack } = await renderPage(
    <ZvObjectRegion actions={actions} feedback={(cue) => log.push(cue)} {...props}>
      <button type="button" style={{ inlineSize: 200, blockSize: 100 }} onClick={() => log.push('کالا')}>
        رله
      </button>
    </ZvObjectRegion>,
  );
  return { screen, stack, log, actions, object: screen.getByRole('button', { name: 'رله' }) };
}

/** A finger that rests, moved by `distance`, and is lifted with the click that browsers send. */
async function hold(target: Element, { distance = 0, ms = 550 } = {}) {
  const { x, y } = target.getBoundingClientRect();
  const send = (type: string, moved: number) =>
    target.dispatchEvent(
      new PointerEvent(type, {
        pointerType: 'touch',
        isPrimary: true,
        clientX: x + 30 + moved,
        clientY: y + 40,
        bubbles: true,
      }),
    );
  // The default of 550 ms outlasts the 500 ms after which the region takes a press for a long one.
  send('pointerdown', 0);
  if (distance > 0) send('pointermove', distance);
  await new Promise((resolve) => setTimeout(resolve, ms));
  send('pointerup', distance);
  // Events made by hand bring no click of their own. It goes to whatever lies under the finger by
  // now, which may be the menu that has just opened instead of the object.
  (document.elementFromPoint(x + 30 + distance, y + 40) as HTMLElement).click();
}

test('a resting finger opens the menu where it is; a short or moving one reaches the object', async () => {
  const { screen, log, object } = await openRegion(['کپی', 'مقایسه']);
  await hold(object.element(), { ms: 100 });
  await hold(object.element(), { distance: 30 });
  // `splice(0)` empties the log while reading it, so that the next check sees only what came
  // later.
  expect(log.splice(0)).toEqual(['کالا', 'کالا']);
  await hold(object.element());
  const entry = screen.getByRole('menuitem', { name: 'مقایسه' });
  await entry.click();
  // No click of the object stands before 'select': lifting the finger after a long press neither
  // reached the button nor chose an entry.
  await expect.poll(() => log).toEqual(['select', 'مقایسه']);
  await expect.element(entry).not.toBeInTheDocument();
});

test('the right mouse button opens the menu when it is let go', async () => {
  // Without long presses the region waits 2 ** 30 ms, some twelve days, so the 550 ms of `hold`
  // end as an ordinary click.
  const { screen, stack, log, object } = await openRegion(['کپی', 'مقایسه'], { openOnLongPress: false });
  await hold(object.element());
  expect(log.splice(0)).toEqual(['کالا']);
  await object.click({ button: 'right', position: { x: 20, y: 50 } });
  const { x, y } = object.element().getBoundingClientRect();
  const corner = () => {
    const menu = screen.getByRole('menu').element().getBoundingClientRect();
    // Distance from the menu's top right corner to the point that was clicked, 20 to the right and
    // 50 down within the object.
    return Math.hypot(menu.right - x - 20, menu.top - y - 50);
  };
  await expect.poll(corner).toBeLessThan(5);
  await userEvent.keyboard('{Escape}');
  // The cue is given before the menu appears, so it stays in the log even though Escape chose
  // nothing.
  expect([stack.canPop, log]).toEqual([false, ['select']]);
});

test('the menu keys open the menu in the middle; others do nothing', async () => {
  const { screen, log, object, stack } = await openRegion(['کپی', 'مقایسه']);
  object.element().focus();
  // F10 without Shift, and the menu key together with Control, are not requests for the menu.
  await userEvent.keyboard('{F10}{Control>}{ContextMenu}{/Control}');
  expect(stack.canPop).toBe(false);
  for (const keys of ['{Shift>}{F10}{/Shift}', '{ContextMenu}']) {
    await userEvent.keyboard(keys);
    // Enter goes to the focused entry, so the test must wait until the menu has moved the focus
    // there.
    await expect.element(screen.getByRole('menuitem', { name: 'کپی' })).toHaveFocus();
    await userEvent.keyboard('{Enter}');
  }
  await expect.poll(() => log).toEqual(['select', 'کپی', 'select', 'کپی']);
});

test('the actions are those of the moment; none open nothing, and one alone may run at once', async () => {
  // Read anew at each opening, so changing the variable is enough and nothing has to be rendered
  // again.
  let built: readonly ZvObjectAction[] | undefined = [];
  const { screen, log, object, actions, stack } = await openRegion(['کپی'], {
    actionsBuilder: () => built,
    runSingleAction: true,
  });
  const ask = () => object.click({ button: 'right' });
  await ask();
  // An empty list is an answer of its own: `??` does not fall back to `actions`, and no menu
  // opens.
  expect([log, stack.canPop]).toEqual([[], false]);
  built = undefined;
  await ask();
  // With undefined the single entry of `actions` holds. It runs directly, hence no 'select' and no
  // menu on the stack.
  expect([log.splice(0), stack.canPop]).toEqual([['کپی'], false]);
  // The same action twice makes two entries, and `runSingleAction` no longer applies.
  built = [...actions, ...actions];
  await ask();
  await expect.poll(() => screen.getByRole('menuitem').elements().length).toBe(2);
  expect(log).toEqual(['select']);
});

test('a choice that is made after the object has gone does nothing', async () => {
  const log: string[] = [];
  const actions = ['کپی', 'مقایسه'].map((label) => ({
    label,
    icon: 'link' as const,
    onSelected: () => void log.push(label),
  }));
  // Replaced during rendering by the function that takes the region off the page.
  let leave: () => void = () => undefined;
  const { screen } = await renderPage(
    <WithValue start={true}>
      {(isThere, change) => {
        leave = () => change(false);
        return isThere ? (
          <ZvObjectRegion actions={actions} feedback={(cue) => log.push(cue)}>
            رله
          </ZvObjectRegion>
        ) : null;
      }}
    </WithValue>,
  );
  await screen.getByText('رله').click({ button: 'right' });
  const entry = screen.getByRole('menuitem', { name: 'کپی' });
  await expect.element(entry).toBeVisible();
  // The menu outlives the region, whose ref is cleared as it goes. The choice still arrives from
  // `showMenu`, but is dropped because `region.current` is null by then.
  leave();
  await entry.click();
  await expect.element(entry).not.toBeInTheDocument();
  expect(log).toEqual(['select']);
});

/**
 * A component, because `useViewContext` is a hook and the link actions need the context of the
 * page they stand on.
 */
function Links({ feedbackAllowed }: { feedbackAllowed: () => boolean }) {
  const context = useViewContext();
  const link = 'https://zelvora.example/product/relay/';
  const compare = { label: 'مقایسه', icon: 'tune' as const, onSelected: () => undefined };
  return (
    <>
      <ZvObjectMenuButton
        tooltip="گزینه‌های محصول"
        actions={() => objectLinkActions(context, link, 'رله', { beforeShare: compare })}
      />
      <button
        type="button"
        onClick={() => void copyObjectText(context, 'متن', 'کپی شد', { feedbackAllowed })}
      >
        کپی بی‌صدا
      </button>
    </>
  );
}

test('a link can be copied and shared from its menu', async () => {
  const device = new TestDevice();
  // The toast host surrounds the pages, so that the toast raised by copying has somewhere to
  // appear.
  const { screen } = await renderPage(<Links feedbackAllowed={() => false} />, device, (pages) => (
    <ZvToastHost>{pages}</ZvToastHost>
  ));
  const choose = async (name: string) => {
    await screen.getByRole('button', { name: 'گزینه‌های محصول' }).click();
    await screen.getByRole('menuitem', { name }).click();
  };
  // `feedbackAllowed` is asked only after copying, so the text is on the clipboard although it
  // answers false.
  await screen.getByRole('button', { name: 'کپی بی‌صدا' }).click();
  expect(device.clipboard).toBe('متن');
  await choose('کپی پیوند');
  await expect.element(screen.getByRole('status')).toHaveTextContent('پیوند کپی شد.');
  expect(device.clipboard).toBe('https://zelvora.example/product/relay/');
  await choose('اشتراک پیوند');
  // Title and link travel as one text with a line break between them.
  await expect.poll(() => device.shared).toEqual([{ text: 'رله\nhttps://zelvora.example/product/relay/' }]);
  await screen.getByRole('button', { name: 'گزینه‌های محصول' }).click();
  // A function, so that each poll reads the entries afresh while the menu is still opening.
  const labels = () =>
    screen
      .getByRole('menuitem')
      .elements()
      .map((item) => item.textContent);
  await expect.poll(labels).toEqual(['کپی پیوند', 'مقایسه', 'اشتراک پیوند']);
});

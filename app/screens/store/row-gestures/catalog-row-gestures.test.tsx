/*
 * Mounts a catalog row in a real browser and works it with a test finger and the keyboard. One log
 * takes the cues, the chosen actions and the clicks on the row in the order they come, and the
 * checks drain it, so a later check doesn't see what an earlier one has read. The row sits in a
 * scrolling list and inside an object region with actions of its own, so the tests can tell a
 * swipe, a hold, a scroll and the region's menu apart.
 */
import { expect, test } from 'vitest';
import { type Locator, userEvent } from 'vitest/browser';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { ZvObjectRegion } from '../../../design/objects/object-region.tsx';
import '../../../design/theme/theme.css';
import { WithValue } from '../../../toolkit/controls/test-value.testing.tsx';
import { rest, TestFinger, tap } from '../../../toolkit/gestures/test-finger.testing.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../../toolkit/test-device.testing.ts';
import { CatalogRowGestures } from './catalog-row-gestures.tsx';

/** Rows as the store's list has them, in a page that scrolls. */
async function showRows({ reducedMotion = true } = {}) {
  const log: string[] = [];
  const changes = new ChangeNotifier();
  let offered = ['مشاهده', 'خرید', 'بیشتر'];
  const offer = (...labels: string[]) => {
    // The new labels must be in place before the notice goes out, because the row's watcher asks
    // for the actions again when it hears of a change.
    offered = labels;
    changes.notifyListeners();
  };
  const action = (label: string) => ({
    label,
    icon: 'link' as const,
    onSelected: () => void log.push(label),
  });
  // Stands in until the first render puts the real setter here. The object returned below calls it
  // through an arrow function, so it uses whatever the latest render has stored.
  let show: (productId: number) => void = () => undefined;
  const { screen, stack, device } = await renderPage(
    <WithValue start={1}>
      {(productId, change) => {
        show = change;
        return (
          <div data-testid="list" style={{ blockSize: '100%', overflow: 'auto' }}>
            <ZvObjectRegion
              actions={[action('کپی'), action('اشتراک')]}
              feedback={(cue) => log.push(cue)}
              openOnLongPress={false}
            >
              <CatalogRowGestures
                productId={productId}
                enabled
                actions={() => offered.map(action)}
                changes={changes}
                preview={() => 'رله'}
                startAction={() => action('مقایسه')}
                endAction={() => action('انتخاب')}
                feedback={(cue = 'select') => log.push(cue)}
              >
                <button
                  type="button"
                  style={{ blockSize: 200, inlineSize: '100%' }}
                  onClick={() => log.push('کالا')}
                >
                  رله
                </button>
              </CatalogRowGestures>
            </ZvObjectRegion>
            <div style={{ blockSize: 3000 }} />
          </div>
        );
      }}
    </WithValue>,
    new TestDevice({ reducedMotion }),
  );
  // Hands over what was logged and empties the log in one step.
  const told = () => log.splice(0);
  return { screen, stack, device, told, offer, finger: new TestFinger(), show: (id: number) => show(id) };
}

test('a row that slides aside uncovers its action; a touch on the row covers it again', async () => {
  const { screen, finger, told, show, offer } = await showRows();
  /** On a busy machine the finger may rest so long before it moves that it holds the row: then it tries again. */
  const slide = async (from: number, by: number, uncovers: Locator) => {
    // A try that turned into a hold uncovers nothing, so the loop slides again, five times at
    // most. Once the action is in the document no further slide is made.
    for (let tries = 0; tries < 5 && uncovers.elements().length === 0; tries++) {
      await finger.down(from, 100);
      await finger.move(by, 5);
      // With hardly any speed left at the lift, the distance alone decides: 120 is well past the
      // 35 at which a row stays open.
      await rest(150); // no fling
      await finger.up();
    }
    await expect.element(uncovers).toBeVisible();
  };
  const compare = screen.getByRole('button', { name: 'مقایسه' });
  await slide(250, -120, compare);
  await compare.click();
  await expect.element(compare).not.toBeInTheDocument();
  // Compared as sets because each repeated try may add another 'select'. What counts is that
  // nothing else was logged, above all no 'کالا' from a click on the row.
  expect(new Set(told())).toEqual(new Set(['select', 'مقایسه']));

  const choose = screen.getByRole('button', { name: 'انتخاب' });
  // Another product takes the row over; something else can be done with it.
  for (const cover of [() => tap(300, 100), async () => show(2), async () => offer('مشاهده')]) {
    await slide(100, 120, choose);
    // The three covers take different ways: the tap slides the row back, the new product id resets
    // it in an effect's cleanup, and the changed labels reach it through the watcher.
    await cover();
    await expect.element(choose).not.toBeInTheDocument();
  }
  expect(new Set(told())).toEqual(new Set(['select']));
});

test('a finger that rests slides onto an action and lets go; the list stays where it is', async () => {
  const { screen, finger, told } = await showRows();
  const list = screen.getByTestId('list').element();
  // Measured when called, since the panel is placed by where the finger went down. Key 1 is the
  // second offered label, 'خرید', and the 10 pixels lead to a point inside its button.
  const buy = () => {
    const { x, y } = (
      document.querySelector('[data-key=preview-action-1]') as HTMLElement
    ).getBoundingClientRect();
    return { x: x + 10, y: y + 10 };
  };
  await finger.down(180, 100);
  // Longer than the 500 ms after which a press counts as a hold.
  await finger.rest(700);
  await expect.element(screen.getByText('برای انتخاب، روی گزینه رها کنید')).toBeVisible();
  // The finger moves by a distance, not to a place, so its starting point of 180, 100 is taken
  // off.
  await finger.move(buy().x - 180, buy().y - 100);
  await expect.element(screen.getByText('خرید', { exact: true })).toBeVisible();
  await finger.up();
  // The first 'select' marks the beginning of the hold, the second the moment 'خرید' becomes the
  // choice; the action itself runs at the lift. A scrollTop of 0 shows that the list didn't take
  // the move as a scroll.
  expect([told(), list.scrollTop]).toEqual([['select', 'select', 'خرید'], 0]);
});

test.each([false, true])(
  'a finger that has only rested wanted nothing (still: %s)',
  async (reducedMotion) => {
    const { screen, finger, told } = await showRows({ reducedMotion });
    const choices = screen.getByRole('listbox');
    // The second round shows that the first left nothing behind that keeps the row from being held
    // again.
    for (const _ of ['first', 'second']) {
      await finger.down(180, 100);
      await expect.element(choices).toBeInTheDocument();
      await finger.up();
      await expect.element(choices).not.toBeInTheDocument();
      expect(told()).toEqual(['select']);
    }
  },
);

test('what changes around a held row ends the hold; the menu keys open the menu of the row', async () => {
  const { screen, finger, told, device, offer } = await showRows();
  const hint = screen.getByText('برای انتخاب، روی گزینه رها کنید');
  const ends = [
    () => window.dispatchEvent(new Event('resize')),
    () => offer('مشاهده', 'موجود شد خبر بده'),
    () => {
      // Stands last because the device stays paused, and the overlay ends any hold while the
      // application isn't resumed.
      device.state = 'paused';
    },
  ];
  for (const end of ends) {
    await finger.down(180, 100);
    await expect.element(hint).toBeVisible();
    end();
    await expect.element(hint).not.toBeInTheDocument();
    await finger.up();
  }
  told();
  screen.getByRole('button', { name: 'رله' }).element().focus();
  await userEvent.keyboard('{ContextMenu}');
  // 'کپی' belongs to the region around the row, not to the actions offered to a held finger.
  await screen.getByRole('menuitem', { name: 'کپی' }).click();
  await expect.poll(told).toEqual(['select', 'کپی']);
});

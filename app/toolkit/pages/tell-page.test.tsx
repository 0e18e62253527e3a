/*
 * Checks which names a screen reader would get to say as pages and titles change. Names that come
 * with the focus are recorded by `listenToFocus`, those said without it by `listen`. Each test
 * first waits until the opening page has the focus and records only then, so the lists hold
 * nothing but what its own steps bring about.
 */
import { useState } from 'react';
import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { AppBar } from '../controls/app-bar.tsx';
import { listen } from '../heard.testing.ts';
import { dialogRoute } from '../overlays/dialog.tsx';
import { say } from '../say.ts';
import { PlaceScope } from './place.tsx';
import { renderPage } from './test-page.testing.tsx';

/** The names that the focus brings with it: of the place where it is, and of the page when it was not there before. */
function listenToFocus(): readonly string[] {
  // The caller gets this very array, which goes on growing, so that a poll sees later entries.
  const heard: string[] = [];
  const onFocusIn = ({ target, relatedTarget }: FocusEvent) => {
    if (!(target instanceof HTMLElement)) return;
    const page = target.closest('[role=main]');
    // A page that takes the focus itself is not named twice. `relatedTarget` is what had the focus
    // before; when that was nothing, `contains(null)` is false and the page counts as new.
    const isNew = target !== page && !page?.contains(relatedTarget as Element | null);
    // Coming from outside to a button of the page سبد gives "سبد: ادامه"; from within the page,
    // only "ادامه".
    heard.push([isNew && page?.ariaLabel, target.ariaLabel ?? target.textContent].filter(Boolean).join(': '));
  };
  document.addEventListener('focusin', onFocusIn);
  onTestFinished(() => document.removeEventListener('focusin', onFocusIn));
  return heard;
}

/** A store with two tabs; the second one shows a category, which can be left. */
function Store() {
  // Both tabs stay drawn and only change places offstage, so the second one keeps its title while
  // the first is in sight.
  const [tab, setTab] = useState(0);
  const [title, setTitle] = useState('مقاومت');
  return (
    <>
      <PlaceScope offstage={tab !== 0}>
        <AppBar title={<span role="img" aria-label="فروشگاه" />} />
        <button type="button" onClick={() => setTab(1)}>
          دسته
        </button>
      </PlaceScope>
      <PlaceScope offstage={tab !== 1}>
        <AppBar title={title} />
        {title === 'مقاومت' && (
          <button type="button" onClick={() => setTitle('همه کالاها')}>
            ترک دسته
          </button>
        )}
        <button type="button" onClick={() => setTitle(`${title} نو`)}>
          تازه‌سازی
        </button>
      </PlaceScope>
      <nav>
        <button type="button" aria-current={tab === 0 ? 'page' : undefined} onClick={() => setTab(0)}>
          خانه
        </button>
      </nav>
    </>
  );
}

test('another tab, a category that is left and a name that changes are heard; what was chosen by name speaks for itself', async () => {
  onTestFinished(() => say(''));
  const { screen } = await renderPage(<Store />);
  await expect.element(screen.getByRole('main', { name: 'فروشگاه', exact: true })).toHaveFocus();
  const focused = listenToFocus();
  const said = listen();
  // The focus comes first, so the button's own name is recorded before whatever Enter sets off.
  const press = async (name: string) => {
    const button = screen.getByRole('button', { name, exact: true });
    button.element().focus();
    await userEvent.keyboard('{Enter}');
  };
  await press('دسته');
  // The pressed button is now hidden with its tab and cannot keep the focus, which goes to the
  // page and brings its name.
  await expect.poll(() => focused).toEqual(['دسته', 'مقاومت']);
  // The button has gone with the category.
  await press('ترک دسته');
  await expect.poll(() => focused.slice(2)).toEqual(['ترک دسته', 'همه کالاها']);
  // This button stays, and the focus with it: the new name has to be said without a move of the
  // focus.
  await press('تازه‌سازی');
  await expect.poll(() => said).toEqual(['همه کالاها نو']);
  // Once chosen, this button bears `aria-current`. Its own name is enough, so the page's name
  // appears in neither list.
  await press('خانه');
  await expect.element(screen.getByRole('main', { name: 'فروشگاه', exact: true })).toBeVisible();
  await press('دسته');
  await expect.poll(() => focused.slice(4)).toEqual(['تازه‌سازی', 'خانه', 'دسته', 'همه کالاها نو']);
  expect(said).toEqual(['همه کالاها نو']);
});

/**
 * Without a title until the button is pressed, so the page opens nameless.
 */
function Named({ title }: { title: string }) {
  const [name, setName] = useState<string>();
  return (
    <>
      <AppBar title={name} />
      <button type="button" onClick={() => setName(title)}>
        بارگیری
      </button>
    </>
  );
}

test('a page that opens, replaces another one, comes back or gets its title late is heard by its name', async () => {
  const { screen, stack } = await renderPage(
    <>
      <AppBar title="سبد" />
      <button type="button">ادامه</button>
    </>,
  );
  await expect.element(screen.getByRole('main', { name: 'سبد', exact: true })).toHaveFocus();
  // Gives the first page a place to come back to: the last `pop` has to bring the focus to this
  // button again.
  screen.getByText('ادامه').element().focus();
  const focused = listenToFocus();
  // Takes the length before acting, as the focus may move at once, and compares only what came
  // after it. Waiting for the top route to settle keeps the next act out of a running transition.
  const next = async (act: () => void, ...expected: string[]) => {
    const before = focused.length;
    act();
    await expect.poll(() => focused.slice(before)).toEqual(expected);
    await expect.poll(() => stack.top.isSettled).toBe(true);
  };
  await next(() => stack.open({ view: () => <AppBar title="نشانی" /> }), 'نشانی');
  await next(() => void stack.replace({ view: () => <AppBar title="پرداخت" /> }), 'پرداخت');
  await next(() => stack.open(dialogRoute({ label: 'پرسش', view: () => 'متن' })), 'پرسش');
  await next(() => stack.pop(), 'پرداخت');
  await next(() => stack.pop(), 'سبد: ادامه');
  // The page itself takes the focus; having no name yet, it is recorded by its text, which is the
  // button's word.
  await next(() => stack.open({ view: () => <Named title="سفارش" /> }), 'بارگیری');
  // `click()` moves no focus, so the page still has it and must lose and regain it for the new
  // name to be heard.
  await next(() => (screen.getByText('بارگیری').element() as HTMLElement).click(), 'سفارش');
});

/*
 * Drives the message screens in a browser, on a test platform whose network can be cut or can lose
 * a single answer. openCenter opens the hub on the messages page, and from there the tests mostly
 * work by roles, labels and button names, as a shopper would. Requests made directly through the
 * hub's auth act for the support or find the number of a conversation. Network and layout take
 * their time, so results are mostly polled; the order in which the network fails, a button is
 * pressed and the network returns is what the failure cases depend on.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { AppState } from '../../../app-state/app-state.ts';
import { intValue, objectList } from '../../../base/json.ts';
import { createBrowserTestPlatform } from '../../../platform/browser-test-platform.testing.ts';
import { openHub } from '../../../screens/open-hub.testing.tsx';
import { afterFrame } from '../../../toolkit/frames.ts';
import { listen } from '../../../toolkit/heard.testing.ts';

/**
 * A string given to press must match the whole name of the button, while a regular expression may
 * match part of it. Rows of the list need the latter, since their names hold more than the
 * subject.
 */
async function openCenter(account: number | 'new', { shop = true }: { shop?: true | 'own' } = {}) {
  const phone = await createBrowserTestPlatform({ account, shop });
  const { host, screen, stack, pages, hub } = await openHub(phone, { heals: false });
  void pages.open({ kind: 'messages' });
  const press = (name: string | RegExp) =>
    screen.getByRole('button', typeof name === 'string' ? { name, exact: true } : { name }).click();
  return { screen, stack, host, press, hub };
}

/** The number of the conversation in which something was said last. */
async function latest({ auth }: AppState): Promise<number> {
  // Takes the first item of the first page and so relies on the shop listing the latest
  // conversation first.
  const [ticket] = objectList((await auth.request('GET', '/account/messages?page=1')).items);
  return intValue(ticket?.id);
}

test('a first question that finds no network becomes one conversation all the same', async () => {
  const { screen, stack, host, press } = await openCenter('new');
  await expect.element(screen.getByText('گفت‌وگو از اینجا شروع می‌شود')).toBeVisible();
  await press('پیام تازه');
  // Sent empty on purpose: the first field at fault must be marked and must receive the focus.
  await press('ارسال پیام');
  await expect.element(screen.getByLabelText('موضوع *')).toHaveAttribute('aria-invalid', 'true');
  await expect.element(screen.getByLabelText('موضوع *')).toHaveFocus();
  await screen.getByLabelText('موضوع *').fill('باتری');
  await screen.getByLabelText('متن پیام *').fill('کدام باتری؟');
  await host.network.setOnline(false);
  await press('ارسال پیام');
  // Without a network the message is kept as pending, and its fields are locked so that the text
  // cannot change while the outcome is open.
  await expect.element(screen.getByText('در انتظار نتیجه')).toBeVisible();
  await expect.element(screen.getByLabelText('موضوع *')).toBeDisabled();
  await host.network.setOnline(true);
  await press('بررسی نتیجه');
  // Here the answer is lost and not the request, so the shop can have the message although the
  // screen reports a failure. Asking for the outcome must then lead to that conversation.
  await host.network.loseNextAnswer('/account/messages');
  await press('تلاش دوباره همین پیام');
  await expect.element(screen.getByText('اتصال کامل نشد. دوباره تلاش کنید.')).toBeVisible();
  await press('بررسی نتیجه');

  await expect.element(screen.getByRole('heading', { name: 'گفت‌وگو با پشتیبانی' })).toBeVisible();
  const bubble = screen.getByRole('article');
  // The text has to match a single element, so a question that was stored twice would fail here.
  await expect.element(bubble.getByText('کدام باتری؟')).toBeVisible();
  await expect.element(screen.getByRole('button', { name: 'ارسال پیام' })).toBeDisabled();
  const field = screen.getByPlaceholder('پیامتان را بنویسید…');
  await field.fill('و کدام شارژر؟');
  await press('ارسال پیام');
  await expect.poll(() => bubble.elements().length).toBe(2);
  await expect.element(field).toHaveValue('');
  await field.fill('پیش‌نویس');
  // An empty list does not say that there are none, when it could not be read again.
  await host.network.setOnline(false);
  await stack.maybePop();
  await expect.element(screen.getByText('اتصال کامل نشد. دوباره تلاش کنید.')).toBeVisible();
  await host.network.setOnline(true);
  await press('تازه‌سازی پیام‌ها'); // the other button goes when news have the list read
  await press(/باتری ، و کدام شارژر؟/);
  // The draft was typed before going back, so it has to survive the way through the list and into
  // the conversation again.
  await expect.element(field).toHaveValue('پیش‌نویس');
});

test('a conversation begins at its end and keeps its place when older lines load', async () => {
  const { screen, host, press } = await openCenter(101);
  await press(/ESP32-S3 با نمایشگر TFT/);
  const list = screen.getByRole('group', { name: 'پیام‌ها' });
  const messages = () => [...list.element().querySelectorAll('article')];
  // The total stands in aria-setsize on a row, as the rows in the document may be only a part of
  // the list. Without a row this is NaN, which fails the comparison and lets the poll go on.
  const count = () => Number(list.element().querySelector('[role="listitem"]')?.ariaSetSize);
  await expect.poll(count).toBeGreaterThanOrEqual(30);
  const scroller = list.element();
  // Distance left below the view: a height of 3000, a view of 600 and a scrollTop of 2400 give 0,
  // the very end. The limit of 1 leaves room for fractions.
  const toEnd = () => scroller.scrollHeight - scroller.clientHeight - scroller.scrollTop;
  await expect.poll(toEnd).toBeLessThan(1);

  await host.network.setOnline(false);
  // Reaching the top asks for older lines. Offline that fails, which leaves the list still while a
  // message is picked and measured.
  scroller.scrollTop = 0;
  await expect.element(screen.getByText('اتصال کامل نشد. دوباره تلاش کنید.')).toBeVisible();
  const edge = () => scroller.getBoundingClientRect().bottom;
  const inView = () =>
    messages().find((message) => {
      // Picks a message that ends in the lowest 250 points of the view: with the edge at 700, its
      // bottom must lie between 450 and 700.
      const { bottom } = message.getBoundingClientRect();
      return bottom < edge() && bottom > edge() - 250;
    });
  await expect.poll(inView).toBeDefined();
  const { textContent: words = '' } = inView() ?? {};
  // Looks the message up by its words each time, since its element may be replaced while rows are
  // added above. Measuring from the lower edge shows whether it moved for the reader.
  const place = () => {
    const message = messages().find(({ textContent }) => textContent === words);
    return edge() - (message?.getBoundingClientRect().bottom ?? 0);
  };
  await new Promise<void>(afterFrame); // the list has made room for the notice
  const before = place();
  const known = count();
  await host.network.setOnline(true);
  // Not by a hand that first scrolls to the button, which would ask for still older ones.
  const older = screen.getByRole('button', { name: /^(پیام‌های قبل|در حال دریافت…)$/ });
  (older.element() as HTMLElement).click();
  await expect.poll(count).toBeGreaterThanOrEqual(known + 30);
  // Each row that is measured may leave half a point behind.
  await expect.poll(() => Math.abs(place() - before)).toBeLessThan(3);
});

test('who is writing while the support closes the conversation presses nothing with the rest of her sentence', async () => {
  const { screen, press, hub } = await openCenter('new');
  await press('پیام تازه');
  await screen.getByLabelText('موضوع *').fill('باتری');
  await screen.getByLabelText('متن پیام *').fill('کدام باتری؟');
  await press('ارسال پیام');
  const field = screen.getByPlaceholder('پیامتان را بنویسید…');
  await field.click();
  await userEvent.keyboard('و یک ');
  const closing = { body: { operation_id: crypto.randomUUID() } };
  // The conversation is closed behind the screen's back, while the field has the focus and half a
  // sentence in it.
  await hub.auth.request('POST', `/account/messages/${await latest(hub)}/close`, closing);
  const goOn = screen.getByRole('button', { name: 'ادامه گفت‌وگو' });
  // Nothing here tells the screen of the closing; it has to find out by itself, hence the long
  // limit.
  await expect.element(goOn, { timeout: 15_000 }).toBeVisible();
  await expect.element(field).not.toBeInTheDocument();
  // The field has just gone. A few frames let the focus come to rest, so that the next keys land
  // where a real writer's would.
  for (let frame = 0; frame < 4; frame++) await new Promise<void>(afterFrame);
  // These words hold a space, which would press a focused button and so open the dialog that must
  // not be there.
  await userEvent.keyboard('چیز دیگر');
  expect(screen.getByRole('dialog').elements()).toEqual([]);
  await goOn.click();
  await screen.getByRole('dialog').getByRole('button', { name: 'ادامه گفت‌وگو' }).click();
  await expect.element(field).toHaveValue('و یک ');
});

test('who comes back from an old conversation finds the list where she left it', async () => {
  const { screen, stack } = await openCenter(101, { shop: 'own' });
  const list = screen.getByRole('list', { name: 'گفت‌وگوها' });
  const rows = () => [...list.element().querySelectorAll<HTMLElement>('[role=listitem]')];
  const count = () => Number(rows()[0]?.ariaSetSize);
  await expect.poll(count).toBe(12);
  const scroller = list.element().closest('[role="group"]') as HTMLElement;
  // Scrolls and counts in one step, so that polling it keeps asking for more: from 12 rows until
  // there are over 24. The end has to be sought anew each time, as it moves with every batch.
  const toEnd = () => {
    scroller.scrollTop = scroller.scrollHeight;
    return count();
  };
  await expect.poll(toEnd).toBeGreaterThan(24);
  // The last row is the one whose position equals the size of the set, such as 30 of 30. It is
  // undefined while that row is not in the document.
  const oldest = () => rows().find(({ ariaPosInSet, ariaSetSize }) => ariaPosInSet === ariaSetSize);
  await expect.poll(() => toEnd() > 0 && oldest()?.getBoundingClientRect().bottom).toBeLessThan(innerHeight);
  const before = oldest()?.getBoundingClientRect().top;
  // Clicked through the element itself, since a click by locator may first scroll the list and
  // spoil the place just measured.
  oldest()?.querySelector('button')?.click();
  const talk = screen.getByRole('group', { name: 'پیام‌ها' });
  await expect.element(talk).toBeVisible();
  await stack.maybePop();
  await expect.element(talk).not.toBeInTheDocument();
  expect(Math.abs((oldest()?.getBoundingClientRect().top ?? 0) - (before ?? 0))).toBeLessThan(2);
});

test('whoever listens hears that a message has no answer, and when the shop has it after all', async () => {
  const { screen, host, press, hub } = await openCenter('new');
  await press('پیام تازه');
  await screen.getByLabelText('موضوع *').fill('باتری');
  await screen.getByLabelText('متن پیام *').fill('کدام باتری؟');
  await press('ارسال پیام');
  const field = screen.getByPlaceholder('پیامتان را بنویسید…');
  await field.fill('و کدام شارژر؟');
  // Only the answer for this conversation's messages is to be lost, so its number must be known
  // before the message is sent.
  await host.network.loseNextAnswer(`/${await latest(hub)}/messages`);
  // Listening starts before the sending, so that no announcement slips by; the array fills while
  // the test goes on.
  const heard = listen();
  await press('ارسال پیام');
  await expect.element(screen.getByRole('group', { name: /در انتظار نتیجه/ })).toHaveFocus();
  await press('بررسی نتیجه');
  await expect.poll(() => heard).toContain('پیام ارسال شد.');
  await expect.element(field).toHaveValue('');
});

test('by keys one comes past the messages to the field, and the newest answer stays in sight', async () => {
  const { screen, press } = await openCenter(101);
  await press(/ESP32-S3 با نمایشگر TFT/);
  const list = screen.getByRole('group', { name: 'پیام‌ها' });
  const toEnd = () => {
    const { scrollHeight, clientHeight, scrollTop } = list.element();
    return scrollHeight - clientHeight - scrollTop;
  };
  await expect.poll(() => list.element().querySelectorAll('article').length).toBeGreaterThan(3);
  await expect.poll(toEnd).toBeLessThan(1);
  const field = screen.getByPlaceholder('پیامتان را بنویسید…');
  // Five tabs must be enough however many messages there are. The loop stops early at the field,
  // and the check after it fails if the focus never got there.
  for (let tabs = 0; tabs < 5 && document.activeElement !== field.element(); tabs++) await userEvent.tab();
  await expect.element(field).toHaveFocus();
  expect(toEnd()).toBeLessThan(1);
});

/*
 * Leads one web view through a bank's page and checks what it reports, what it refuses and how far
 * back it can go. Most steps follow a link inside the view's frame and then poll, because the
 * outcome comes later, through `onEvent` or `mayNavigate`. The steps share one view, one history
 * and one list of events, so each relies on where the step before it left the page.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { createBrowserTestPlatform } from './browser-test-platform.testing.ts';
import type { WebViewEvent } from './platform.ts';

const bank = 'https://pay.zelvora.example';

test('a page of somebody else is asked for document by document, and stays where it may not go on', async () => {
  const { platform, dispose } = await createBrowserTestPlatform({ shop: true });
  const events: WebViewEvent[] = [];
  const refused: string[] = [];
  const view = await platform.webViews.open({
    scripts: true,
    mayNavigate: (url) => {
      // The slash after the host belongs to the rule: without it, a longer host that merely begins
      // with the same letters would pass too.
      const isAllowed = /^https:\/\/(old\.)?pay\.zelvora\.example\//.test(url);
      if (!isAllowed) refused.push(url);
      return isAllowed;
    },
    onEvent: (event) => events.push(event),
  });
  const place = document.createElement('div');
  place.ariaLabel = 'صفحه بانک';
  document.body.append(place);
  const hide = view.show(place);
  onTestFinished(() => {
    hide();
    view.close();
    place.remove();
    dispose();
  });
  const frame = page.frameLocator(page.getByTitle('صفحه بانک'));
  const follow = (name: string) => frame.getByRole('link', { name, exact: true }).click();

  await view.load(`${bank}/try?from=1`);
  await expect.poll(() => events.at(-1)).toEqual({ kind: 'finished', url: `${bank}/try?from=1` });
  expect(events.find(({ kind }) => kind === 'started')).toEqual({
    kind: 'started',
    url: `${bank}/try?from=1`,
  });

  // By a link, by a redirect and by a script.
  await follow('نشانی دیگر');
  await follow('نشانی دیگر پس از چند گام');
  await follow('نشانی دیگر خودبه‌خود');
  // One refusal for each of the three ways, and none of them has added to the history.
  await expect.poll(() => refused).toEqual(Array(3).fill('https://elsewhere.example/'));
  expect(await view.canGoBack()).toBe(false);

  await follow('ادامه');
  await expect.poll(() => events.at(-1)).toEqual({ kind: 'finished', url: `${bank}/try?from=2` });
  expect(await view.canGoBack()).toBe(true);
  await view.goBack();
  await expect.poll(() => events.at(-1)).toEqual({ kind: 'finished', url: `${bank}/try?from=1` });
  expect(await view.canGoBack()).toBe(false);

  // What lies in a frame of the page's own making is no document of the page, whether it comes or not.
  await follow('قاب');
  await frame.getByText('قاب /frame آمد.').click(); // no look into the frame is possible from here
  await follow('ارتباط یک قاب قطع می‌شود');
  await frame.getByText('قاب /break آمد.').click(); // no look into the frame is possible from here
  await follow('ادامه');
  await expect.poll(() => events.at(-1)).toEqual({ kind: 'finished', url: `${bank}/try?from=2` });
  // The two frames may add no failure, and one step back must reach the first page: a frame
  // counted as a document would leave an entry in between.
  expect(events.filter(({ kind }) => kind === 'failed')).toEqual([]);
  await view.goBack();
  await expect.poll(() => events.at(-1)).toEqual({ kind: 'finished', url: `${bank}/try?from=1` });
  expect(await view.canGoBack()).toBe(false);

  await follow('ارتباط قطع می‌شود');
  await expect.poll(() => events.some(({ kind }) => kind === 'failed')).toBe(true);
  // The next link is on this page, so the page is loaded afresh after the failure.
  await view.load(`${bank}/try?from=1`);
  await follow('گواهی نامعتبر');
  await expect.poll(() => events.some(({ kind }) => kind === 'untrusted')).toBe(true);
});

/*
 * Checks ReferenceScreenState against a hand-made web view, so its rules on navigation, failure
 * and retry show without a browser. `open` builds the state around that fake, opens it once and
 * hands back the means to play both sides: `tell` reports an event as the platform would, `goTo`
 * asks leave to navigate as a document would. What the state does in return is read from its own
 * getters, from `site` and from `heard`.
 */
import { expect, test } from 'vitest';
import { settle } from '../../../base/fake-clock.testing.ts';
import { Uri } from '../../../base/uri.ts';
import { NoHandlerError, type WebViewEvent, type WebViewOptions } from '../../../platform/platform.ts';
import { ReferenceScreenState } from './reference-screen-state.ts';

const address = 'https://docs.example/guide';

async function open(url = address, { canShow = true } = {}) {
  const site = {
    loaded: [] as string[],
    open: 0,
    steps: 0,
    options: undefined as WebViewOptions | undefined,
  };
  const heard: string[] = [];
  const state = new ReferenceScreenState({
    uri: Uri.parse(url) as Uri,
    close: () => heard.push('closed'),
    onRefused: () => heard.push('refused'),
    webViews: {
      open: async (options) => {
        if (!canShow) throw new NoHandlerError('webViews', 'open');
        // A later attempt overwrites these, so `tell` and `goTo` reach the newest view; a test
        // that needs the older one must keep its options beforehand.
        site.options = options;
        // Goes up with a view handed out and down with its close, so 1 means that one view is
        // live.
        site.open++;
        return {
          load: async (loaded) => void site.loaded.push(loaded),
          show: () => () => undefined,
          canGoBack: async () => site.steps > 0,
          goBack: async () => void site.steps--,
          close: () => void site.open--,
        };
      },
    },
  });
  await state.open();
  const tell = async (event: WebViewEvent) => {
    site.options?.onEvent(event);
    // After 'finished' the state asks canGoBack without anyone awaiting it; this lets the answer
    // arrive before the test looks.
    await settle();
  };
  return { state, site, heard, tell, goTo: (to: string) => site.options?.mayNavigate(to) };
}

test('the document keeps to its own public pages, and back goes through them first', async () => {
  const { state, site, heard, tell, goTo } = await open();
  expect([site.loaded, site.options?.scripts, goTo(address)]).toEqual([[address], false, true]);
  // From here on a refused address counts as a link in the document and only calls onRefused.
  // Without this event the first refusal would end the page.
  await tell({ kind: 'started', url: address });
  expect(goTo('https://other.example/')).toBe(false);
  expect(goTo('https://docs.example/My-Account/x')).toBe(false);
  expect([heard, state.error]).toEqual([['refused', 'refused'], undefined]);
  site.steps = 1;
  await tell({ kind: 'finished', url: `${address}/2` });
  expect(state.canGoBack).toBe(true);
  await state.back();
  expect([state.canGoBack, heard.at(-1)]).toEqual([false, 'refused']);
  await state.back();
  expect(heard.at(-1)).toBe('closed');
});

test.each([
  'https://www.zelvora.example/x',
  'https://a.local/',
  'https://192.168.1.1/',
  'https://a.example:8443/',
  'http://a.example/',
  'https://me@a.example/',
])('%s is never opened', async (url) => {
  const { state, site } = await open(url);
  expect([state.error, state.canRetry, site.loaded]).toEqual([
    'این پیوند در نمایشگر مرجع قابل باز شدن نیست.',
    false,
    [],
  ]);
});

test('a document that is led astray before it has come ends the page; another attempt begins anew', async () => {
  const { state, site, heard, tell, goTo } = await open();
  goTo('https://other.example/');
  // The refusal above has already failed the attempt, so this second failure is ignored and the
  // first message stays.
  await tell({ kind: 'failed' });
  expect([state.error, site.open, heard]).toEqual(['نمایش این نشانی در مرجع محصول مجاز نیست.', 0, []]);
  await state.open();
  expect([state.error, site.open, state.canRetry]).toEqual([undefined, 1, true]);
  await tell({ kind: 'untrusted' });
  expect([state.error, site.open]).toEqual(['ارتباط امن با مرجع برقرار نشد.', 0]);
});

test('a phone without web pages says so, and a page that was left keeps nothing open', async () => {
  const { state } = await open(address, { canShow: false });
  expect([state.error, state.canRetry]).toEqual(['نمایش مرجع در نسخه اندروید برنامه در دسترس است.', false]);
  const { state: left, site, goTo } = await open();
  left.dispose();
  expect([site.open, goTo(address)]).toEqual([0, false]);
});

test('a document that the line has lost is fetched behind the message, which stays until it is there', async () => {
  const { state, site, tell } = await open();
  await tell({ kind: 'failed' });
  const { error } = state;
  expect([state.isCutOff, error]).toEqual([true, expect.anything()]);
  for (const event of [{ kind: 'failed' }, { kind: 'finished', url: address }] as const) {
    const healing = state.heal();
    await settle();
    expect([state.error, site.open]).toEqual([error, 1]);
    await tell(event);
    // A failure settles the outcome as well, so heal() returns in both rounds and not just after
    // 'finished'.
    await healing;
  }
  expect([state.isCutOff, state.error, site.open]).toEqual([false, undefined, 1]);
});

test('two attempts at once leave one document, and only the newer one counts', async () => {
  const { state, site, tell } = await open();
  await tell({ kind: 'failed' });
  const healing = state.heal();
  const { options: former } = site;
  const trying = state.open();
  expect(state.isCutOff).toBe(false);
  await trying;
  former?.onEvent({ kind: 'failed' });
  await tell({ kind: 'finished', url: address });
  await healing;
  // Three views were asked for but two loaded: the healing one turned stale before it came and was
  // closed without a load.
  expect([state.error, site.open, site.loaded.length]).toEqual([undefined, 1, 2]);
});

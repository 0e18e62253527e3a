/*
 * Sends files through a started test host to a CatalogInboxState and checks which are asked about,
 * which are shown and which still lie in the phone's Received folder. The scene is built afresh
 * before each test. The inbox takes nothing until it is both enabled and attached, so each test
 * does the two before it expects a question.
 */
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { answerCommand } from '../../../../host/commands.ts';
import { start } from '../../../../host/test-scene.testing.ts';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { deferred } from '../../../base/deferred.ts';
import { settle } from '../../../base/fake-clock.testing.ts';
import { PortableCatalog } from '../../../domain/portable-catalog.ts';
import { PortableProduct } from '../../../domain/portable-product.ts';
import { readCatalog } from '../catalog-files.ts';
import { CatalogInboxState } from './catalog-inbox-state.ts';

/**
 * Setting the flag tells nobody; a test that wants the inbox to notice has to call notifyListeners
 * itself.
 */
class Support extends ChangeNotifier {
  blocksStore = false;
}

function openInbox() {
  const { host, platform } = start();
  const files = join(host.folder.path, 'files');
  mkdirSync(files);
  /** Another phone sends a file of so many products. */
  const send = async (products: number, change = (text: string) => text) => {
    // Ids start at 1 and codes are empty, so a file of 2 holds the products 1 and 2.
    const rows = Array.from({ length: products }, (_, at) => new PortableProduct(at + 1, '', 'برد'));
    const text = new TextDecoder().decode(new PortableCatalog('r', rows).encode());
    // The change is made to the finished text, so a test can spoil a file that was valid a moment
    // ago.
    writeFileSync(join(files, 'sent'), change(text));
    await answerCommand(host, ['receive', join(files, 'sent')]);
    await settle();
  };
  const hub = {
    clientSupport: new Support(),
    auth: { accountSuspension: undefined as object | undefined },
    settings: { welcomed: true },
    platform,
  };
  /** What the shopper was asked: the number of products, or nothing for an unreadable file. */
  const asked: (number | undefined)[] = [];
  const shown: number[] = [];
  // An object, so that a test can replace the answer after the inbox has been built.
  const shopper = { answer: async () => true };
  const inbox = new CatalogInboxState({
    hub,
    navigator: { isShown: true },
    read: readCatalog,
    ask: async (catalog) => {
      asked.push(catalog?.rows.length);
      return shopper.answer();
    },
    show: async (catalog) => void shown.push(catalog.rows.length),
  });
  // Counts the files that have come but have not been taken yet.
  const left = () => readdirSync(join(host.folder.path, 'Received')).length;
  return { host, hub, inbox, send, asked, shown, shopper, left };
}

let scene: ReturnType<typeof openInbox>;
beforeEach(() => {
  scene = openInbox();
});

test('a file that came before the application was open is taken, and later ones as they come', async () => {
  const { inbox, send, asked, shown, left } = scene;
  await send(2);
  // Not attached yet, so this alone schedules nothing; it is attach that takes the first look.
  inbox.enabled = true;
  const leave = inbox.attach();
  await expect.poll(() => shown).toEqual([2]);
  await send(3);
  await expect.poll(() => shown).toEqual([2, 3]);
  leave();
  await send(4);
  // The fourth file came after leaving: nobody was asked about it and it is the one still lying
  // there.
  expect([asked, left()]).toEqual([[2, 3], 1]);
});

// Blanks after the end leave JSON valid, so in the two long rows only the length can be the reason
// for refusal: 4 * 2 ** 20 adds 4,194,304 characters. The changed row is valid JSON too, but one
// name differs from what was encoded.
test.each<[string, (text: string) => string]>([
  ['broken', (text) => text.slice(0, -1)],
  ['foreign', () => '{"kind":"other"}'],
  ['changed', (text) => text.replace('برد', 'بند')],
  ['oversized', (text) => text + ' '.repeat(4 * 2 ** 20)],
  ['endless', (text) => text + ' '.repeat(9 * 2 ** 20)],
  ['empty', () => ''],
])('a %s file is told of and shows nothing', async (_, change) => {
  const { inbox, send, asked, shown, left } = scene;
  inbox.enabled = true;
  inbox.attach();
  await send(2, change);
  await expect.poll(() => asked).toEqual([undefined]);
  await settle();
  // An unreadable file is taken off the phone as well, so it is not asked about a second time.
  expect([shown, left()]).toEqual([[], 0]);
});

// The second column breaks one condition for taking, the third restores it. Both are functions
// because the table is built before beforeEach has filled scene.
test.each<[string, () => unknown, () => unknown]>([
  ['a gate', () => scene.inbox.enabled && (scene.inbox.enabled = false), () => (scene.inbox.enabled = true)],
  [
    'the background',
    () => scene.host.device.change({ state: 'paused' }),
    () => scene.host.device.change({ state: 'resumed' }),
  ],
  [
    'a closed store',
    () => (scene.hub.clientSupport.blocksStore = true),
    () => {
      scene.hub.clientSupport.blocksStore = false;
      scene.hub.clientSupport.notifyListeners();
    },
  ],
])('behind %s a file waits on the phone', async (_, hide, show) => {
  const { inbox, send, asked, left } = scene;
  inbox.enabled = true;
  inbox.attach();
  // Lets the look that attach schedules find nothing first, so that the file below meets an idle
  // inbox.
  await settle();
  await hide();
  await send(1);
  expect([asked, left()]).toEqual([[], 1]);
  await show();
  await expect.poll(() => asked).toEqual([1]);
});

test('files that come while one is looked at wait for their turn', async () => {
  const { inbox, send, asked, shopper, left } = scene;
  const answer = deferred<boolean>();
  // An open answer keeps the first take from ending.
  shopper.answer = () => answer.promise;
  inbox.enabled = true;
  inbox.attach();
  await send(1);
  await expect.poll(() => asked).toEqual([1]);
  await send(2);
  await send(3);
  // The later files are not even fetched from the phone during that take, so both still lie in
  // Received.
  expect([asked, left()]).toEqual([[1], 2]);
  // Later questions get this same promise, already resolved to false, so each ends at once and
  // nothing is shown.
  answer.resolve(false);
  await expect.poll(() => asked).toEqual([1, 2, 3]);
});

test('however often the phone calls during a take, one more follows; other calls mean nothing', async () => {
  const { host, inbox } = scene;
  const answers = [deferred<null>(), deferred<null>()];
  let takes = 0;
  // The first two takes wait until the test resolves them; a third would get null at once and be
  // counted.
  host.channels.answer('zelvora/catalog_exchange', {
    takeCatalog: () => answers[takes++]?.promise ?? null,
  });
  const call = (method: string, argument?: string) =>
    host.channels.invoke('zelvora/catalog_exchange', method, argument);
  inbox.enabled = true;
  inbox.attach();
  await expect.poll(() => takes).toBe(1);
  // Both calls fall into the first take and raise the same flag, so together they lead to one more
  // take and not to two.
  for (let time = 0; time < 2; time++) expect(await call('incoming')).toBeNull();
  answers[0]?.resolve(null);
  await expect.poll(() => takes).toBe(2);
  answers[1]?.resolve(null);
  await settle();
  // An argument with incoming, or another method, is answered with null but schedules nothing, so
  // the count stays at 2.
  expect([await call('incoming', 'x'), await call('outgoing')]).toEqual([null, null]);
  await settle();
  expect(takes).toBe(2);
});

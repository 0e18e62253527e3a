/*
 * Drives CatalogExchangeState against a started test host whose temporary folder is a real one. A
 * fresh scene is built before each test; the test then changes the host or the surroundings in
 * place and starts a sending. What is checked are the busy flag, the message, the content that
 * reached the share sheet and what is left in the temporary folder.
 */
import { existsSync, readdirSync } from 'node:fs';
import { beforeEach, expect, test } from 'vitest';
import type { SharedContent } from '../../../../host/host-device.ts';
import { start } from '../../../../host/test-scene.testing.ts';
import { deferred } from '../../../base/deferred.ts';
import { settle } from '../../../base/fake-clock.testing.ts';
import { PortableCatalog } from '../../../domain/portable-catalog.ts';
import { PortableProduct } from '../../../domain/portable-product.ts';
import { readCatalog, writeCatalog } from '../catalog-files.ts';
import { CatalogExchangeState, type CatalogExchangeSurroundings } from './catalog-exchange-state.ts';

const catalog = new PortableCatalog('r1', [new PortableProduct(7, 'A-1', 'برد')]);
const failed = 'آماده‌سازی فایل امکان‌پذیر نبود. دوباره تلاش کنید.';
const handedOver = 'فایل به برنامهٔ انتخاب‌شده تحویل داده شد.';

/** Says what it does; a test changes what it needs. */
function openTile() {
  const { host, platform } = start();
  const shared: SharedContent[] = [];
  const temporary = () => readdirSync(host.folder.temporary);
  /** What lay in the temporary folder while the share sheet was open. */
  const seen: string[][] = [];
  // Plays a share sheet that accepts: it keeps the content, notes which files lie in the folder at
  // that moment, and answers true.
  host.device.takeShared = async (content) => {
    shared.push(content);
    seen.push(temporary());
    return true;
  };
  // The state keeps this very object and reads it anew at each sending, so a test may replace a
  // member after the tile has been built.
  const around = {
    hub: {
      clientSupport: { blocksStore: false },
      auth: { accountSuspension: undefined as object | undefined },
      repository: {
        portableCatalog: async (): Promise<PortableCatalog | undefined> => catalog,
        syncCatalogReplica: async () => true,
      },
      platform,
    },
    context: { mounted: true, isCurrent: true },
    askToFetch: async () => true,
    write: writeCatalog as CatalogExchangeSurroundings['write'],
  };
  const tile = new CatalogExchangeState(around);
  const told: (string | undefined)[] = [];
  // Notes the message at each notification, so a step that clears the text shows up as an
  // undefined entry.
  tile.addListener(() => void told.push(tile.message));
  return { host, around, tile, told, shared, seen, temporary };
}

let scene: ReturnType<typeof openTile>;
beforeEach(() => {
  scene = openTile();
});

test('the catalog goes to the share sheet as a file, and nothing of it stays behind', async () => {
  const { tile, shared, seen, temporary } = scene;
  const sending = tile.sendCatalog();
  // Comes while the first sending is under way and returns at once, which is why only one share is
  // expected below.
  void tile.sendCatalog();
  // The flag is set before the first await of _send, so it can be read here without waiting.
  expect(tile.busy).toBe(true);
  await sending;
  expect([tile.busy, tile.message, shared.length]).toEqual([false, handedOver, 1]);
  expect(shared[0]?.file).toMatchObject({
    name: 'zelvora.catalog',
    mimeType: 'application/vnd.zelvora.catalog+json',
  });
  // Reading the bytes back shows that the whole catalog was sent, not just a file of the right
  // name.
  expect(await readCatalog(shared[0]?.file?.bytes ?? new Uint8Array())).toEqual(catalog);
  // One listing with a single file from the time of sharing, then an empty folder once the sending
  // has ended.
  expect([seen, temporary()]).toEqual([[[expect.stringMatching(/^public-index-/)]], []]);
});

// The last column holds the messages in order. In the first row undefined clears the old text, the
// fetching text follows, undefined clears that before the share sheet opens, and the outcome comes
// last.
test.each<[string, (around: typeof scene.around) => void, readonly (string | undefined)[]]>([
  [
    'fetched when the shopper agrees',
    ({ hub }) => {
      // The catalog appears only through the fetch, so the first look finds none and the second
      // one does.
      hub.repository.syncCatalogReplica = async () => {
        hub.repository.portableCatalog = async () => catalog;
        return true;
      };
    },
    [undefined, 'در حال دریافت فهرست کالاها…', undefined, handedOver],
  ],
  [
    'missed when the shop has none to give',
    () => undefined,
    [undefined, 'در حال دریافت فهرست کالاها…', 'فهرست کامل در دسترس نیست. پس از اتصال دوباره تلاش کنید.'],
  ],
  [
    'left alone when the shopper declines',
    (around) => {
      // Declining leaves two entries: the clearing at the start and the empty outcome.
      around.askToFetch = async () => false;
    },
    [undefined, undefined],
  ],
  [
    'given up when the page is covered meanwhile',
    ({ hub, context }) => {
      hub.repository.syncCatalogReplica = async () => {
        // The page is covered during the fetch, so the check right after it ends the sending
        // without a text.
        context.isCurrent = false;
        return true;
      };
    },
    [undefined, 'در حال دریافت فهرست کالاها…', undefined],
  ],
])('a catalog that is not on the phone is %s', async (_, arrange, messages) => {
  scene.around.hub.repository.portableCatalog = async () => undefined;
  arrange(scene.around);
  await scene.tile.sendCatalog();
  expect([scene.told, scene.tile.busy]).toEqual([messages, false]);
});

test('the share sheet stays closed when the application has gone to the background by then', async () => {
  const { host, around, tile, shared, temporary } = scene;
  const flushed = deferred<void>();
  const { files } = around.hub.platform;
  const flush = files.flush.bind(files);
  // The real flush runs first and is then held open, so the file is on disk while the share sheet
  // has not been reached.
  files.flush = async (path) => {
    await flush(path);
    expect(existsSync(path)).toBe(true);
    await flushed.promise;
  };
  const sending = tile.sendCatalog();
  // A file in the folder means the preparation is under way, so the pause falls after the checks
  // in _shareCatalog and has to be caught by the _eligible function handed on from there.
  await expect.poll(temporary).toHaveLength(1);
  await host.device.change({ state: 'paused' });
  flushed.resolve();
  await sending;
  expect([shared, tile.message, temporary()]).toEqual([[], undefined, []]);
});

test('what fails on the way is told, and leaves nothing behind', async () => {
  const { host, around, tile, temporary } = scene;
  // Here the share sheet itself fails, when the file has already been written; further down
  // writing fails before there is a file. Both end in the same text.
  host.device.takeShared = () => Promise.reject(new Error('no room'));
  await tile.sendCatalog();
  expect([tile.message, temporary()]).toEqual([failed, []]);
  around.write = () => Promise.reject(new Error('too large'));
  await tile.sendCatalog();
  expect(tile.message).toBe(failed);
  // With the account suspended _send returns before it clears the message, so the text of the
  // former failure is still there.
  around.hub.auth.accountSuspension = {};
  await tile.sendApplication();
  expect(tile.message).toBe(failed); // nothing began
});

test('the application itself is handed over where the phone holds its package', async () => {
  const { host, tile, shared } = scene;
  await tile.sendApplication();
  expect(tile.message).toBe('ارسال فایل نصب فقط در نسخهٔ مستقیم و تأییدشده امکان دارد.');
  // Until now the phone had no package to give and answered something other than true, which led
  // to the text above.
  host.updates.packageOf = () => new Uint8Array([80, 75]);
  await tile.sendApplication();
  await settle();
  expect([tile.message, shared[0]?.file?.bytes]).toEqual([undefined, new Uint8Array([80, 75])]);
  // A silent channel makes the call fail instead of answering, so the text comes from the catch in
  // _send and not from _shareApplication.
  host.channels.silence('zelvora/catalog_exchange');
  await tile.sendApplication();
  expect(tile.message).toBe(failed);
});

/*
 * Tests the administering of photos in three steps: which products can own photos, which answers
 * of the shop are accepted, and how a write behaves. The first two work on JSON made here, where
 * `answer` is a valid whole and each row replaces a part of it. The writes run against the sample
 * shop, from a state that is read before each test. The request log then tells whether a write was
 * refused on the phone, sent once, or settled by a reading.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { ConnectionError } from '../../base/errors.ts';
import type { JsonObject } from '../../base/json.ts';
import { Product } from '../../domain/product.ts';
import { type AdminPhone, BackOffice } from './back-office.testing.ts';
import { NativePhotoManagement } from './native-photo-management.ts';
import { PhotoChoice } from './photo-choice.ts';
import { PhotoOwner } from './photo-owner.ts';
import { AdminPhotos } from './photo-records.ts';

/**
 * Gives 64 characters, the form of revisions and photo ids: `a` becomes 64 times a. A capital
 * letter makes a wrong one.
 */
const digest = (mark: string) => mark.repeat(64).slice(0, 64);

function ownerOf(json: JsonObject): PhotoOwner {
  const owner = PhotoOwner.from(new Product(json));
  // Makes a mistake in the test's own data fail at once, instead of passing undefined on.
  if (!owner) throw new Error('No owner');
  return owner;
}

// Codes of 3, 6 and 12 digits pass, one of 5 does not. Ids may be texts here, unlike in an answer
// about photos. A variation needs a parent other than itself, and anything else must have none,
// where '0' counts as none.
test.each<[why: string, json: JsonObject, isOwner: boolean]>([
  ['a product', { id: 42, sku: '123456' }, true],
  ['ids as texts', { id: '42', sku: '123456789012', parent_id: '0' }, true],
  ['a model', { id: 42, sku: '123', parent_id: 41, type: 'variation' }, true],
  ['a code of five digits', { id: 42, sku: '12345' }, false],
  ['a code of letters', { id: 42, sku: 'abc' }, false],
  ['an id too long', { id: 10_000_000_000, sku: '123' }, false],
  ['no id', { sku: '123' }, false],
  ['its own parent', { id: 42, sku: '123', parent_id: 42, type: 'variation' }, false],
  ['a model without a product', { id: 42, sku: '123', type: 'variation' }, false],
  ['a product that belongs to another', { id: 42, sku: '123', parent_id: 41 }, false],
])('photos can be administered of what has a proper identity: %s', (_, json, isOwner) => {
  expect(PhotoOwner.from(new Product(json)) !== undefined).toBe(isOwner);
});

/**
 * The owner that `answer` below is about. The tests of writes declare their own, which hides this
 * one.
 */
const owner = ownerOf({ id: 42, sku: '123456' });
const media = 'https://media.zelvora.example';
const photo = (mark: string, more: JsonObject = {}): JsonObject => ({
  id: digest(mark),
  url: `${media}/2024/05/${mark}.jpg`,
  source: 'attachment',
  background: 'white',
  eligible_roles: ['gallery', 'card'],
  ...more,
});
/**
 * A role with neither a default nor an order.
 */
const free = { default: null, order: [] };
/**
 * Code and id agree with `owner`. Photo b serves the gallery alone, which the row about a role
 * that a photo does not serve depends on.
 */
const answer = (more: JsonObject = {}): JsonObject => ({
  product_code: '123456',
  woocommerce_id: 42,
  type: 'product',
  parent_id: 0,
  revision: digest('0'),
  can_edit: true,
  candidates: [photo('a'), photo('b', { eligible_roles: ['gallery'] })],
  unified_defaults: false,
  roles: { gallery: free, card: free },
  ...more,
});
/**
 * The ids are the places in hexadecimal, filled up to 64 characters: place 10 ends in 0a. So they
 * all differ, while the photos share one URL.
 */
const many = (count: number) =>
  Array.from({ length: count }, (_, at) => photo('c', { id: at.toString(16).padStart(64, '0') }));

describe('an answer about photos', () => {
  // Judging an answer takes no right, so an empty object serves as the grant.
  const read = (more?: JsonObject) => new AdminPhotos(owner, {} as AdminPhotos['grant'], answer(more));
  // The `#` marks where a digest of 64 times d goes into the path.
  const managed = (path: string, more: JsonObject = {}) =>
    photo('a', { url: `${media}/${path.replace('#', digest('d'))}`, source: 'directory', ...more });

  // 250 photos are the most that is taken, as the row with 251 further down shows. Port 443 is the
  // usual one of https and so changes nothing, while 8443 is refused below. The viewer key begins
  // with 42/3, the same id and number as in the path of its photo.
  test.each<[why: string, more: JsonObject]>([
    ['250 photos', { candidates: many(250) }],
    [
      'a named port, and a query that names the file',
      { candidates: [photo('a', { url: `https://zelvora.example:443/2024/05/a.jpg?v=${digest('e')}` })] },
    ],
    ['a photo by code', { candidates: [managed('zv-sku-media/123456/#/1/300.webp')] }],
    [
      'a photo in the vault',
      {
        candidates: [
          managed('zv-product-media/42/#/3/300.webp', {
            source: 'vault',
            viewer_photo_key: `42/3/${digest('f')}`,
          }),
        ],
      },
    ],
  ])('is taken: %s', (_, more) => {
    expect(read(more).photos.size).toBeGreaterThan(0);
  });

  // Each row spoils one thing in an answer that is otherwise taken. The key 42/2 fails because its
  // photo lies under 42 and 1. The URLs are cut to 50 characters for the test names only, as one
  // of them has more than 4096.
  test.each<[why: string, more: JsonObject]>([
    ['another product', { woocommerce_id: 43 }],
    ['an id as text', { woocommerce_id: '42' }],
    ['another kind', { type: 'product_variation' }],
    ['no state', { revision: digest('A') }],
    ['no word on editing', { can_edit: 1 }],
    ['251 photos', { candidates: many(251) }],
    ['one photo twice', { candidates: [photo('a'), photo('a')] }],
    [
      'one key twice',
      { candidates: [photo('a', { viewer_photo_key: 'x' }), photo('b', { viewer_photo_key: 'x' })] },
    ],
    ['a role twice', { candidates: [photo('a', { eligible_roles: ['card', 'card'] })] }],
    ['an unknown background', { candidates: [photo('a', { background: 'black' })] }],
    ['no roles', { roles: [] }],
    ['no default', { roles: { gallery: { order: [] }, card: free } }],
    ['an unknown default', { roles: { gallery: { default: digest('9'), order: [] }, card: free } }],
    [
      'a photo in the order of a role that it does not serve',
      { roles: { gallery: free, card: { default: null, order: [digest('b')] } } },
    ],
    ...[
      `${media}:8443/2024/05/a.jpg`,
      'http://media.zelvora.example/2024/05/a.jpg',
      `${media}/2024/05/a.jpg#x`,
      'https://me@media.zelvora.example/2024/05/a.jpg',
      'https://other.example/2024/05/a.jpg',
      `${media}/elsewhere/a.jpg`,
      `${media}/2024/05/a.jpg?v=ABC`,
      `${media}/2024/05/${'a'.repeat(4096)}.jpg`,
    ].map((url): [string, JsonObject] => [url.slice(0, 50), { candidates: [photo('a', { url })] }]),
    ['the code of another product', { candidates: [managed('zv-sku-media/123457/#/1/300.webp')] }],
    ['the id of another product', { candidates: [managed('zv-product-media/43/#/1/300.webp')] }],
    ['a managed photo with a query', { candidates: [managed('zv-product-media/42/#/1/300.webp?v=1')] }],
    ['a vault by code', { candidates: [managed('zv-sku-media/123456/#/1/300.webp', { source: 'vault' })] }],
    [
      'the key of another place',
      {
        candidates: [
          managed('zv-product-media/42/#/1/300.webp', { viewer_photo_key: `42/2/${digest('f')}` }),
        ],
      },
    ],
  ])('is refused: %s', (_, more) => {
    // The fault lies in the answer and not in the request, hence 502, as with a title that can not
    // be read.
    expect(() => read(more)).toThrow(expect.objectContaining({ status: 502 }));
  });

  test('with one default for both, a changed one must be the same in both', () => {
    // Photo b gets both roles here, so that only the rule about equal defaults can refuse it for
    // the card.
    const photos = read({ unified_defaults: true, candidates: [photo('a'), photo('b')] });
    const [a, b] = ['a', 'b'].map((mark) => new PhotoChoice(digest(mark), [])) as [PhotoChoice, PhotoChoice];
    expect(photos.accepts({ gallery: a, card: b })).toBe(false);
    expect(photos.accepts({ gallery: a, card: a })).toBe(true);
    // Giving the gallery alone would leave the card with its old default, and the two would
    // differ.
    expect(photos.accepts({ gallery: a })).toBe(false);
    // The default stays unset in both roles and only the gallery's order changes, which may differ
    // between them.
    expect(
      photos.accepts({ gallery: new PhotoChoice(undefined, [digest('a')]), card: photos.roles.card }),
    ).toBe(true);
  });
});

describe('a write', () => {
  let office: BackOffice;
  let phone: AdminPhone;
  let photos: NativePhotoManagement;
  let owner: PhotoOwner;
  let current: AdminPhotos;
  // A new shop and a new state for each test, because a successful write uses up the state it
  // started from.
  beforeEach(async () => {
    office = new BackOffice();
    phone = await office.open();
    photos = new NativePhotoManagement(phone.auth);
    const { sku = '' } = office.shop.catalog.product(office.product) ?? {};
    owner = ownerOf({ id: office.product, sku });
    current = await photos.readAdminPhotos(owner);
    // Emptied in place, so the log of a test begins after this first reading.
    phone.requests.length = 0;
  });
  // A function, because the product is known only once the office of the running test is open.
  const path = () => `/admin/products/${office.product}/photos`;
  /** The photo at a place of what was read, as the first one of the gallery. */
  const first = (at: number, from = current) => ({
    ...from.roles,
    gallery: new PhotoChoice([...from.photos.keys()][at], []),
  });

  test('gives the state that the shop has then, from which the next one starts', async () => {
    const saved = await photos.saveAdminPhotos(current, first(1));
    expect(saved.roles.gallery.default).toBe([...current.photos.keys()][1]);
    expect(phone.requests).toEqual([`PUT ${path()}`]);
    // `current` was used up by the first write. The refusal comes from the phone, and the log
    // stays at one request.
    await expect(photos.saveAdminPhotos(current, first(2))).rejects.toMatchObject({ status: 409 });
    expect(phone.requests).toHaveLength(1);
    // The answer of the first write is a full state, so no reading is needed in between.
    await photos.saveAdminPhotos(saved, first(2, saved));
  });

  test('that changes nothing, or asks for what the shop has not, is not sent', async () => {
    // The same roles as were read are no change.
    await expect(photos.saveAdminPhotos(current, current.roles)).rejects.toMatchObject({ status: 400 });
    const unknown = { ...current.roles, card: new PhotoChoice(digest('9'), []) };
    // Again 400 and not 409: a write that is refused for its content leaves `current` usable.
    await expect(photos.saveAdminPhotos(current, unknown)).rejects.toMatchObject({ status: 400 });
    const priority = await photos.readAdminPhotoPriority(owner);
    await expect(photos.saveAdminPhotoPriority(priority, undefined)).rejects.toMatchObject({ status: 400 });
    // The reading of the priority is all that was sent.
    expect(phone.requests).toEqual([`GET ${path()}/priority`]);
  });

  test('never takes the place of what another administrator has just changed', async () => {
    // A controller of its own, as on another phone; its write makes the revision in `current`
    // stale.
    const other = new NativePhotoManagement((await office.open()).auth);
    const theirs = await other.saveAdminPhotos(await other.readAdminPhotos(owner), first(2));
    await expect(photos.saveAdminPhotos(current, first(1))).rejects.toMatchObject({ status: 409 });
    const found = await photos.readAdminPhotos(owner);
    // The refused write has changed nothing: the colleague's gallery is still there.
    expect(found.roles.gallery.same(theirs.roles.gallery)).toBe(true);
  });

  test.each([
    ['the answer', true],
    ['the request', false],
  ])('whose outcome is unknown is settled by one reading: %s was lost', async (_, arrives) => {
    phone.onRequest = async (name, ask) => {
      if (!name.startsWith('PUT')) return ask();
      // With the first row the shop has made the change before the error, so the reading finds it
      // and the write succeeds. With the second it finds the old state, and the write ends in 503.
      if (arrives) await ask();
      throw new ConnectionError('Lost');
    };
    // Not awaited yet, since the row decides whether it should succeed or fail.
    const outcome = photos.saveAdminPhotos(current, first(1));
    if (arrives) expect((await outcome).roles.gallery.same(first(1).gallery)).toBe(true);
    else await expect(outcome).rejects.toMatchObject({ status: 503 });
    // The same for both rows: the PUT is not repeated, and one GET settles it.
    expect(phone.requests).toEqual([`PUT ${path()}`, `GET ${path()}`]);
  });

  test('keeps every other request for the same photos away, but not one for their priority', async () => {
    // Left running, so that the requests below meet it on its way.
    const save = photos.saveAdminPhotos(current, first(1));
    // Another object for the same controller: what keeps requests apart belongs to the controller
    // and not to the object.
    const second = new NativePhotoManagement(phone.auth);
    await expect(second.readAdminPhotos(owner)).rejects.toMatchObject({ status: 423 });
    const priority = await second.readAdminPhotoPriority(owner);
    // The priority can be read and written while the photos are still being saved.
    expect((await second.saveAdminPhotoPriority(priority, 'urgent')).priority).toBe('urgent');
    // Once the write has ended, the same photos can be read again.
    await save;
    await second.readAdminPhotos(owner);
  });

  test('needs the right that the state was read with', async () => {
    // The account still has the right, but under a new grant, so the state read with the former
    // one is refused with 409.
    await phone.auth.refreshProfile();
    await expect(photos.saveAdminPhotos(current, first(1))).rejects.toMatchObject({ status: 409 });
    phone.auth.setNativeAccountForeground(false);
    await expect(photos.readAdminPhotos(owner)).rejects.toMatchObject({ status: 403 });
    // Both refusals happen on the phone. The refreshing of the profile is not listed, because the
    // log holds paths under `/admin/` alone.
    expect(phone.requests).toEqual([]);
  });

  test('can be told to prove first who sends it', async () => {
    // The shop then answers the PUT with 403. The code in the body tells this from a right that is
    // missing, which gives 403 as well.
    office.shop.switches.set('photo-write-wants-proof', 1);
    await expect(photos.saveAdminPhotos(current, first(1))).rejects.toMatchObject({
      status: 403,
      body: { code: 'reauthentication_required' },
    });
  });

  test('is as long as the shop takes, or is not sent', async () => {
    const candidates = many(250);
    // The phone's present grant, since a state with any other would be refused with 409.
    const grant = phone.auth.nativeAdminGrant as AdminPhotos['grant'];
    const all = new AdminPhotos(ownerOf({ id: 42, sku: '123456' }), grant, answer({ candidates }));
    // All 250 photos in order: their ids alone take 16,000 characters, and 32,000 when both roles
    // carry them.
    const arranged = new PhotoChoice(undefined, [...all.photos.keys()]);
    await expect(photos.saveAdminPhotos(all, { gallery: arranged, card: arranged })).rejects.toMatchObject({
      status: 400,
    });
    // Too long a write is refused before anything is sent, and the state is not used up by it.
    expect([all.spent, phone.requests]).toEqual([false, []]);
    // With one role arranged the write is about half as long and goes out. How the shop answers
    // does not matter here; the log shows that it was sent.
    await expect(photos.saveAdminPhotos(all, { ...all.roles, card: arranged })).rejects.toThrow();
    expect(phone.requests[0]).toBe('PUT /admin/products/42/photos');
  });
});

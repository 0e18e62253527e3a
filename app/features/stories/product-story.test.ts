/*
 * Checks which feed entries become a `ProductStory` and what is read from them. Nearly every case
 * takes a valid entry, changes one thing and parses it at a fixed `noon`, so a different outcome
 * can be traced to that change. The later tests cover the artwork, the feed as a whole and opening
 * from a notice, with values right at the limits.
 */
import { expect, test } from 'vitest';
import type { JsonObject, JsonValue } from '../../base/json.ts';
import { ProductStory } from './product-story.ts';
import { minute, noon, storyEntry, storyId } from './view/story-scene.testing.ts';

const photo = (name: string) => `https://media.zelvora.example/${name}.webp`;
const read = (more: JsonObject) => ProductStory.parse(storyEntry('1', more), noon);
/**
 * Spread into the cases that alter the photo, because an override replaces `media` as a whole and
 * the other fields have to stay valid.
 */
const media = storyEntry('1').media as JsonObject;

test.each<[string, JsonObject]>([
  ['another kind', { kind: 'banner' }],
  ['no product', { product_id: '0' }],
  ['a title of markup alone', { title: '<b> </b>' }],
  ['a title that is no text', { title: 12 }],
  ['an id in capitals', { story_id: 'A'.repeat(64) }],
  ['a window without an end', { expires_at: null }],
  ['a window that has no name', { story_id: null }],
  ['a window that ends as it begins', { expires_at: '2026-03-21T12:00:00Z' }],
  ['a day that does not exist', { published_at: '2026-02-30T10:00:00Z' }],
  ['an hour that does not exist', { published_at: '2026-02-28T24:00:00Z' }],
  ['local time', { published_at: '2026-03-21T12:00:00+03:30' }],
  ['a photo of another product', { media: { ...media, source_product_id: 9 } }],
  ['a photo that nobody has reviewed', { media: { ...media, review_status: 'pending' } }],
  ['a photo on an open connection', { media: { ...media, src: 'http://media.zelvora.example/1.webp' } }],
  ['an address that names a user', { media: { ...media, src: 'https://a@media.zelvora.example/1.webp' } }],
  ['four further photos', { photo_frames: ['a', 'b', 'c', 'd'].map(photo) }],
  ['a further photo elsewhere', { photo_frames: ['https://elsewhere.example/1.webp'] }],
  ['a further photo on another port', { photo_frames: ['https://media.zelvora.example:8443/1.webp'] }],
  ['a further photo with a fragment', { photo_frames: [`${photo('a')}#`] }],
  ['the same photo once more', { photo_frames: [photo('1-small')] }],
  ['a further photo that comes twice', { photo_frames: [photo('a'), photo('a')] }],
])('an entry with %s is no story', (_, more) => {
  // Proves that the unchanged entry is a story; without this, a broken fixture would let every
  // case below pass.
  expect(read({})).toBeDefined();
  expect(read(more)).toBeUndefined();
});

test('texts lose their markup; an unfit label gives way to the usual one', () => {
  const story = read({
    title: ' <b>ESP32</b> &amp; LoRa ',
    caption: 'a<br>b',
    photo_frames: [photo('b'), photo('a')],
    published_at: '2026-03-21T12:00:00.000000+00:00',
  });
  // The tags vanish without leaving a space, so `a<br>b` becomes `ab`, and the entity is decoded.
  // The time with six decimals and `+00:00` is accepted as UTC.
  expect(story).toMatchObject({ title: 'ESP32 & LoRa', caption: 'ab', mediaNote: '' });
  // The frames keep the order of the entry; they are not sorted.
  expect(story?.frames).toEqual([photo('b'), photo('a')]);
  const label = (cta_label: JsonValue) => read({ cta_label })?.actionLabel;
  // Length is counted in code points: 64 emoji are 128 UTF-16 units and still fit the limit of 64.
  expect(label('😀'.repeat(64))).toBe('😀'.repeat(64));
  // One character too many, nothing left after the markup, and a value that is no string.
  expect([label('x'.repeat(65)), label('<i></i>'), label(5)]).toEqual(Array(3).fill('مشاهده محصول'));
});

test('an artwork counts only when it was made of this photo and both renditions have one shape', () => {
  // Exactly the most bytes allowed; a case below adds one and is refused.
  const rendition = { sha256: 'b'.repeat(64), mime: 'image/webp', bytes: 2_097_152 };
  const showcase = {
    source_product_id: '2',
    source_revision: 'a'.repeat(64),
    recipe: 'unaltered-source-canvas-framing-vector-layout-v2',
    full: { ...rendition, url: photo('full'), width: 1200, height: 900 },
    thumbnail: { ...rendition, url: photo('small'), width: 400, height: 300 },
  };
  const artwork = (more: JsonObject) => {
    const story = read({ showcase: { ...showcase, ...more } });
    // An unfit artwork costs only the artwork: the story itself remains, with its own photo.
    expect(story).toBeDefined();
    return story?.artwork;
  };
  // The shapes agree, as 1200 × 300 and 900 × 400 both give 360,000.
  expect(artwork({})).toMatchObject({ fullUrl: photo('full'), thumbnailUrl: photo('small'), width: 1200 });
  expect(artwork({ source_revision: 'c'.repeat(64) })).toBeUndefined();
  // One pixel more breaks the equality: 1200 × 301 is 361,200, and no rounding is allowed for.
  expect(artwork({ thumbnail: { ...showcase.thumbnail, height: 301 } })).toBeUndefined();
  expect(artwork({ full: { ...showcase.full, bytes: 2_097_153 } })).toBeUndefined();
  expect(artwork({ full: { ...showcase.full, mime: 'image/png' } })).toBeUndefined();
});

test('a feed gives its first six stories of this moment; a publication that comes twice is left out', () => {
  const titles = (feed: unknown, now = noon) =>
    ProductStory.fromFeed(feed, { now }).map(({ title }) => title);
  expect(titles('nothing')).toEqual([]);
  const eight = [...'12345678'].map((mark) => storyEntry(mark));
  // The null and the banner are dropped before counting, so they take none of the six places.
  expect(titles([null, { kind: 'banner' }, ...eight])).toEqual([...'123456'].map((mark) => `Story ${mark}`));
  // The second copy counts although it is no story itself.
  expect(titles([...eight, storyEntry('9', { story_id: storyId('2'), title: '' })])).not.toContain('Story 2');
  // The window includes its first moment and excludes its last: a millisecond before noon is too
  // early, one before the hour is up still counts, and the full hour is too late.
  expect(titles(eight, noon - 1)).toEqual([]);
  expect(titles(eight, noon + 60 * minute - 1)).toHaveLength(6);
  expect(titles(eight, noon + 60 * minute)).toEqual([]);
});

test('a notice opens a story only by its exact name and within its time', () => {
  const story = read({});
  const unending = read({ published_at: null, expires_at: null });
  expect(story?.canOpenFromAlert(storyId('1'), noon)).toBe(true);
  expect(story?.canOpenFromAlert(storyId('2'), noon)).toBe(false);
  expect(story?.canOpenFromAlert(storyId('1'), noon + 60 * minute)).toBe(false);
  // With neither start nor end a story stays visible, here some 31 years on.
  expect(unending?.visibleAt(noon + 1e12)).toBe(true);
  // The name matches and the story is visible, yet a notice cannot open it, because it has no
  // window.
  expect(unending?.canOpenFromAlert(storyId('1'), noon)).toBe(false);
});

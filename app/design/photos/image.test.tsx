/*
 * Checks in a browser what a shopper sees of a photo while it loads, fails, changes or is
 * protected. Most tests call `openShop`, `find` a special product and `show` it, then compare the
 * page with the list of addresses asked for. Where an answer has to be held at one stage, a
 * scripted photo server and a text decoder take the shop's place. Countdowns and retries run on a
 * `FakeClock`, so they move only when a test advances it, while `soon` waits in real time for
 * network, decoding and drawing.
 */
import type { ReactNode } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { specialCases } from '../../../sample-shop/catalog/special-cases.ts';
import { ValueNotifier } from '../../base/change-notifier.ts';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import { objectList, objectMap } from '../../base/json.ts';
import { BoundedHttp } from '../../data/bounded-http.ts';
import { WorkerPictureDecoder } from '../../data/images/picture-decoder.ts';
import { PublicImages } from '../../data/images/public-images.ts';
import { jsonBody } from '../../data/json-body.ts';
import { Product } from '../../domain/product.ts';
import { ProductPhotoStage } from '../../domain/product-photo-stage.ts';
import { createBrowserTestPlatform } from '../../platform/browser-test-platform.testing.ts';
import { PortPreferences } from '../../platform/port-stores.ts';
import { renderPage } from '../../toolkit/pages/test-page.testing.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { ZvAppearance } from '../theme/appearance.ts';
import { ZvAppearanceScope } from '../theme/appearance-scope.tsx';
import { ZvImage, type ZvImageProps } from './image.tsx';
import { ZvPhotoScope } from './photo-scope.tsx';
import { ZvProductCardImage } from './product-card-image.tsx';
import { ScriptedPhotoServer, TextPictureDecoder } from './scripted-photo-server.testing.ts';
import '../theme/theme.css';

const ends: (() => void)[] = [];
afterEach(() => {
  // `splice(0)` empties the list while handing out its entries, so no platform is disposed of a
  // second time after the next test.
  for (const end of ends.splice(0)) end();
});

/** The sample shop with its photos, and the phone's protection of them; time passes when the test says so. */
async function openShop({ protects = true, isOwn = false } = {}) {
  // Stands for the phone's answer to a request for protection; as a spy it also lets a test wait
  // until that request was made.
  const acquire = vi.fn(() => protects);
  const { platform, dispose } = await createBrowserTestPlatform({
    shop: isOwn ? 'own' : true,
    channels: { 'zelvora/product-photo-security': { acquire, release: () => null } },
  });
  ends.push(dispose);
  const clock = new FakeClock(Date.now());
  const asked: string[] = [];
  // Inherits everything from the platform's HTTP and replaces `send` alone, which notes the
  // address before passing the request on.
  const http = Object.assign(Object.create(platform.http), {
    send: (request: Parameters<typeof platform.http.send>[0]) => {
      asked.push(request.url);
      return platform.http.send(request);
    },
  });
  const images = new PublicImages({ http, files: platform.files }, new WorkerPictureDecoder(), clock);

  // Goes to `platform.http` directly, so product reads never appear in `asked` and the counts
  // there are of photo requests alone.
  const shop = new BoundedHttp(platform.http);
  const read = async (path: string) => {
    const { body } = await shop.send('GET', `https://zelvora.example/app-api/products${path}`, {});
    return objectMap(jsonBody(body));
  };
  // Takes the search result whose part number matches exactly, then reads that product by its id,
  // since the views are given the product's own answer and not its list entry. A missing sample
  // throws here instead of failing later as an absent picture.
  const find = async (name: keyof typeof specialCases) => {
    const { part } = specialCases[name];
    const page = await read(`?search=${encodeURIComponent(part)}`);
    const listed = objectList(page.items).map((json) => new Product(json));
    const id = listed.find((product) => product.partNumber === part)?.id;
    if (id === undefined) throw new Error(`The shop has no ${part}`);
    return new Product(await read(`/${id}`));
  };
  // The paragraph under the view is a marker: if the photo's box changed its height, the top of
  // the paragraph would move.
  const show = (view: ReactNode) =>
    renderPage(
      <ZvPhotoScope images={images} channels={platform.channels} clock={clock}>
        {view}
        <p data-testid="below">زیر عکس</p>
      </ZvPhotoScope>,
    );
  return { images, clock, asked, acquire, find, show };
}

/**
 * For a product without images `photo` is undefined, and so are its addresses and key. `props` is
 * spread last, so a test can override any default.
 */
function pageOf(product: Product, props: ZvImageProps = {}) {
  const [photo] = product.images;
  return (
    <ZvImage
      url={photo?.thumbnailUrl}
      fullUrl={photo?.url}
      extraUrls={photo?.renditionUrls ?? []}
      retentionKey={photo?.retentionKey(product.id)}
      height={240}
      matte
      gallery
      {...props}
    />
  );
}

/**
 * Has no key on the card, so a new product reaches the same mounted view; with a key the handover
 * under test would not take place.
 */
function Tile({ of }: { of: ValueNotifier<Product> }) {
  const product = useListenable(of, ({ value }) => value);
  return <ZvProductCardImage product={product} maxWidth={150} maxHeight={150} radius={0} cover />;
}

/**
 * Product and stage travel in one value, so the card never draws the new photo with the old stage.
 */
function CardInWork({ of }: { of: ValueNotifier<[Product, ProductPhotoStage?]> }) {
  const [product, stage] = useListenable(of, ({ value }) => value);
  return <ZvProductCardImage product={product} photoStage={() => stage} radius={0} />;
}

/** The shop draws a picture when it is first asked for, which takes a moment. */
const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 30_000 });
/**
 * Counts real `img` elements with an empty `alt`; the loading skeleton, a `div` with the role of
 * an image, is left out.
 */
const pictures = () => [...document.querySelectorAll<HTMLImageElement>('img[alt=""]')];

test('a slow photo: what happens is said, nothing moves, the picture never goes blank, each is asked for once', async () => {
  // A shop is slow with a picture only at first.
  const { find, show, clock, asked } = await openShop({ isOwn: true });
  const product = await find('slowPhoto');
  const { thumbnailUrl: url, url: fullUrl } = product.images[0] ?? {};
  const { screen } = await show(pageOf(product));
  const below = screen.getByTestId('below').element();
  const { top } = below.getBoundingClientRect();

  const drawn: { pictures: number; top: number }[] = [];
  // The observer is called after each batch of changes to the page, so it also records short
  // states between two polls, such as a moment without a picture.
  const watch = new MutationObserver(() =>
    drawn.push({ pictures: pictures().length, top: below.getBoundingClientRect().top }),
  );
  watch.observe(document.body, { subtree: true, childList: true, attributes: true, characterData: true });

  await expect.element(screen.getByText('در حال آماده‌سازی تصویر')).toBeVisible();
  // At most four seconds pass in steps of one, and the loop stops at the first picture, so that
  // the preview is seen before the sharp one is waited for.
  for (let second = 0; second < 4 && pictures().length === 0; second++) await clock.advance(1000);
  await soon(async () => {
    await clock.advance(300);
    // Exactly one picture, 1200 pixels wide, means that the preview below has gone. Each try
    // advances 300 ms, longer than the 260 ms for which the lower picture outlasts the start of
    // the reveal.
    expect(pictures().map(({ naturalWidth }) => naturalWidth)).toEqual([1200]);
  });
  watch.disconnect();
  expect(screen.getByRole('status').elements()).toHaveLength(0);
  // A set with the one original position proves that the marker did not move in any recorded
  // state.
  expect(new Set(drawn.map((state) => state.top))).toEqual(new Set([top]));
  const first = drawn.findIndex(({ pictures }) => pictures > 0);
  // Rules out both -1, when no picture was recorded, and 0, when there was no record of the time
  // before it. From `first` on, each record must hold a picture, also while the sharp one replaces
  // the preview.
  expect(first).toBeGreaterThan(0);
  expect(drawn.slice(first).every(({ pictures }) => pictures > 0)).toBe(true);
  // Three times each: twice the shop has said that it is not ready.
  expect(asked.toSorted()).toEqual([fullUrl, fullUrl, fullUrl, url, url, url]);
});

test('a small photo has no room for words while it is on its way', async () => {
  const clock = new FakeClock();
  const server = new ScriptedPhotoServer(clock);
  const url = 'https://media.zelvora.example/slow.webp';
  const headers = { 'x-zelvora-media-state': 'generating', 'x-zelvora-media-event': 'preview.generating' };
  // The answer stays 202 with the state `generating`, so the photo remains in preparation for the
  // whole test.
  server.answer(url, { status: 202, headers });
  const images = new PublicImages(server.platform, new TextPictureDecoder(), clock);
  const { screen } = await renderPage(
    <ZvPhotoScope images={images} channels={{ invoke: async () => null }} clock={clock}>
      <ZvImage url={url} width={76} height={76} compactFeedback />
    </ZvPhotoScope>,
  );
  // Nothing on the page tells that the answer has arrived. Without this wait the check for silence
  // would hold before there was anything to say.
  await soon(() => expect(images.transfers.state(url)?.phase).toBe('preparing'));
  await new Promise(requestAnimationFrame);
  expect(screen.getByRole('status').elements()).toHaveLength(0);
});

test('a lost photo says so, and only the shopper asks again', async () => {
  const { find, show, clock, asked } = await openShop();
  const product = await find('lostPhoto');
  const { screen } = await show(pageOf(product, { placeholder: true }));
  await expect.element(screen.getByText('این نسخهٔ تصویر پیدا نشد.')).toBeVisible();
  await expect.element(screen.getByText('404')).toBeVisible();
  const before = asked.length;
  await clock.advance(60_000);
  // A gallery photo that fails for a time is asked for again after 3 seconds, so a full minute
  // without a request shows that this failure counts as final.
  expect(asked).toHaveLength(before);
  await screen.getByRole('button', { name: 'تلاش مجدد' }).click();
  await soon(() => expect(asked.length).toBeGreaterThan(before));
});

test('a failing photo counts down to the next attempt; a card offers one at once', async () => {
  const { find, show, clock, asked } = await openShop();
  const product = await find('failingPhoto');
  // One failing product in four views: a gallery photo, a card of 120, a card of 76, and one that
  // fills a box of 76.
  const { screen } = await show(
    <>
      {pageOf(product)}
      <ZvProductCardImage product={product} maxWidth={120} maxHeight={120} radius={12} />
      <ZvProductCardImage product={product} maxWidth={76} maxHeight={76} radius={12} />
      <div style={{ inlineSize: 76, blockSize: 76 }}>
        <ZvProductCardImage product={product} maxHeight="fill" radius={12} />
      </div>
    </>,
  );
  await expect.element(screen.getByText('بارگیری تصویر موقتاً ممکن نیست.')).toBeVisible();
  const chip = screen.getByText('503').first();
  await expect
    .element(chip)
    .toHaveAttribute('data-tooltip', 'Picture store is being repaired\nنشان HTTP دریافت‌شده: nginx');
  expect(
    screen
      .getByRole('button')
      .elements()
      .map((button) => button.textContent || button.ariaLabel),
  ).toEqual(['تلاش مجدد', ...Array(2).fill('تلاش مجدد برای بارگیری تصویر')]);
  await expect.element(screen.getByRole('img', { name: 'تلاش مجدد در ۳ ثانیه' }).first()).toBeVisible();
  await clock.advance(1000);
  await expect.element(screen.getByRole('img', { name: 'تلاش مجدد در ۲ ثانیه' }).first()).toBeVisible();
  const before = asked.length;
  // One second has passed already: the next tick brings 2 to 1, and the one after reaches 0, which
  // asks again instead of showing a zero. The second failure then doubles the wait from 3 to 6
  // seconds.
  await clock.advance(2000);
  await soon(() => expect(asked.length).toBeGreaterThan(before));
  await expect.element(screen.getByRole('img', { name: 'تلاش مجدد در ۶ ثانیه' }).first()).toBeVisible();
});

test('a tile that is handed from one product to the next never shows the wrong photo', async () => {
  const { find, show } = await openShop();
  const [one, other, none] = await Promise.all([find('ordinary'), find('sale'), find('noPhoto')]);
  const shown = new ValueNotifier(one);
  await show(<Tile of={shown} />);
  await soon(() => expect(pictures()).toHaveLength(1));
  // Each row holds the next product and the pictures expected right after the change. `other`
  // starts at 0, as it was never loaded, and a 1 there would be the photo of `one` left standing.
  // In the last row it is 1, since it was loaded in the first.
  for (const [next, drawn] of [
    [other, 0],
    [one, 1],
    [none, 0],
    [other, 1],
  ] as const) {
    shown.value = next;
    // Known photos are there before the next frame; of others there is nothing yet.
    await new Promise((resolve) => setTimeout(resolve));
    expect(pictures()).toHaveLength(drawn);
    // Lets the photo finish loading, or the last row would not find it known.
    if (next === other) await soon(() => expect(pictures()).toHaveLength(1));
  }
});

test('a card keeps the photo that the shop is working on, until that has ended', async () => {
  const clock = new FakeClock();
  const server = new ScriptedPhotoServer(clock);
  const images = new PublicImages(server.platform, new TextPictureDecoder(), clock);
  // Both photos belong to product 5 and differ in address and `photo_id`, so the card sees one
  // product with a new photo.
  const taken = (id: string) => {
    const src = `https://media.zelvora.example/${id}.webp`;
    return new Product({
      id: 5,
      images: [{ src, source_product_id: 5, file_identity: { photo_id: id.repeat(24) } }],
    });
  };
  const shown = new ValueNotifier<[Product, ProductPhotoStage?]>([taken('a'), ProductPhotoStage.publishing]);
  const { screen } = await renderPage(
    <ZvPhotoScope images={images} channels={{ invoke: async () => null }} clock={clock}>
      <CardInWork of={shown} />
    </ZvPhotoScope>,
  );
  const next = taken('b');
  const stage = screen.getByText(ProductPhotoStage.processing.label);
  shown.value = [next, ProductPhotoStage.processing];
  // The new label shows that the card has drawn the changed product; only then does it mean
  // something that the new address was not asked for.
  await expect.element(stage).toBeVisible();
  expect(server.asked).not.toContain('https://media.zelvora.example/b.webp');
  // The same product without a stage: the end of the work alone must release the new photo.
  shown.value = [next];
  await expect.element(stage).not.toBeInTheDocument();
  await expect.poll(() => server.asked).toContain('https://media.zelvora.example/b.webp');
});

test('where the phone protects nothing a product photo is not drawn, unless it bears the mark', async () => {
  const { find, show, acquire } = await openShop({ protects: false });
  const product = await find('ordinary');
  // Writes end nowhere and the stored values start empty, so the mark that is set below leaves
  // nothing behind for other tests.
  const nowhere = { set: async () => undefined, remove: async () => undefined };
  const appearance = new ZvAppearance(new PortPreferences(nowhere, []));
  await show(<ZvAppearanceScope notifier={appearance}>{pageOf(product)}</ZvAppearanceScope>);
  await soon(() => expect(acquire).toHaveBeenCalled());
  // An absence cannot be waited for, so a picture drawn by mistake gets 300 ms of real time to
  // appear.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(pictures()).toHaveLength(0);
  // The raster gives up protection only when the mark is on and the photo is complete, so the
  // picture may take a moment to follow.
  await appearance.setDiagonalMark(true);
  await soon(() => expect(pictures()).not.toHaveLength(0));
});

import { expect, test } from 'vitest';
import { ValueNotifier } from '../../../base/change-notifier.ts';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import { DecodedPicture } from '../../../data/images/decoded-picture.ts';
import { PublicImages } from '../../../data/images/public-images.ts';
import type { ScriptedAnswer } from '../../../data/images/scripted-http.testing.ts';
import { ViewPlace } from '../../../toolkit/pages/view-place.ts';
import { TestDevice } from '../../../toolkit/test-device.testing.ts';
import { ScriptedPhotoServer, TextPictureDecoder } from '../scripted-photo-server.testing.ts';
import { GalleryImageHandle } from './gallery-image-handle.ts';
import { type ImageInputs, ZvImageState } from './image-state.ts';

const small = 'https://media/small.webp';
const large = 'https://media/large.webp';
const ok = (size: string): ScriptedAnswer => ({ chunks: [size] });

function setUp(answers: Readonly<Record<string, ScriptedAnswer | readonly ScriptedAnswer[]>> = {}) {
  const clock = new FakeClock();
  const server = new ScriptedPhotoServer(clock);
  for (const [url, answer] of Object.entries(answers)) server.answer(url, ...[answer].flat());
  const decoder = new TextPictureDecoder();
  const images = new PublicImages(server.platform, decoder, clock);
  const device = new TestDevice();
  const place = new ViewPlace({ application: device });
  let steps: (() => void)[] = [];
  const afterFrame = (action: () => void) => {
    steps.push(action);
    return () => {
      steps = steps.filter((other) => other !== action);
    };
  };
  const drawFrames = async () => {
    await clock.advance(0);
    while (steps.length > 0) {
      const due = steps;
      steps = [];
      for (const step of due) step();
      await clock.advance(0);
    }
  };
  /** Lets time pass, with frames drawn before and after. */
  const pass = async (ms = 0) => {
    await drawFrames();
    await clock.advance(ms);
    await drawFrames();
  };
  const view = (inputs: Partial<ImageInputs> = {}) => {
    const state = new ZvImageState({ images, clock, afterFrame });
    let all: ImageInputs = {
      url: small,
      fullUrl: undefined,
      extraUrls: [],
      width: 300,
      retentionKey: undefined,
      gallery: true,
      card: false,
      active: true,
      reconnect: undefined,
      handle: undefined,
      place,
      pixelRatio: 1,
      ...inputs,
    };
    state.update(all);
    return {
      state,
      change(changes: Partial<ImageInputs>) {
        all = { ...all, ...changes };
        state.update(all);
      },
      /** The pictures from the bottom to the top, by their width. */
      get drawn() {
        return [state.under?.width, state.full?.width];
      },
    };
  };
  return { clock, server, images, decoder, device, place, pass, view };
}

test('the preview shows first, the full picture appears over it and then stands alone', async () => {
  const { view, pass, server, images } = setUp({
    [small]: ok('300x200'),
    [large]: { ...ok('1500x1000'), headAfter: 500 },
  });
  const photo = view({ fullUrl: large, width: 500, pixelRatio: 2 });
  expect(photo.drawn).toEqual([undefined, undefined]);
  await pass(10);
  expect(photo.drawn).toEqual([300, undefined]);
  expect(photo.state.isSharpening).toBe(true);
  await pass(500);
  expect(photo.drawn).toEqual([300, 1000]);
  expect(photo.state.isRevealing).toBe(true);
  await pass(300);
  expect(photo.drawn).toEqual([undefined, 1000]);
  expect(photo.state.isRevealing).toBe(false);
  expect(server.asked).toEqual([small, large]);
  expect(images.transfers.state(large)?.phase).toBe('ready');

  // Whoever shows the photo next has it before the first frame, and asks for nothing.
  const again = view({ fullUrl: large, width: 500, pixelRatio: 2 });
  expect(again.drawn).toEqual([undefined, 1000]);
  const smaller = view({ url: 'https://media/other-size.webp', extraUrls: [small] });
  expect(smaller.drawn).toEqual([300, undefined]);
  expect(server.asked).toEqual([small, large]);
});

test('one address is one picture, and an address that cannot lead to one is none', async () => {
  const { view, pass, server } = setUp({ [small]: ok('300x200') });
  const same = view({ fullUrl: small });
  const fullAlone = view({ url: ' ', fullUrl: small });
  const nothing = view({ url: 'file:///etc/passwd', fullUrl: 'small.webp' });
  await pass(300);
  expect([same.drawn, fullAlone.drawn]).toEqual([
    [300, undefined],
    [undefined, 300],
  ]);
  expect(nothing.state.hasAddress).toBe(false);
  expect(server.asked).toEqual([small]);
});

test.each([
  ['a page', false, [undefined, 900]],
  ['a card', true, [undefined, undefined]],
])(
  'on %s the full picture need not wait for a preview that the shop still makes: %s',
  async (_, card, drawn) => {
    const preparing = { status: 202, headers: { 'retry-after': '1' } };
    const { view, pass } = setUp({ [small]: [preparing, preparing, ok('300x200')], [large]: ok('900x600') });
    const photo = view({ fullUrl: large, width: 900, card });
    await pass(10);
    expect(photo.drawn).toEqual(drawn);
    await pass(2000);
    expect(photo.drawn[1]).toBe(900);
  },
);

test('a photo that fails is asked for again, ever later, until it comes', async () => {
  const { view, pass, server } = setUp({
    [small]: [{ status: 503 }, { status: 503 }, { status: 503 }, ok('300x200')],
  });
  const photo = view();
  await pass(10);
  for (const wait of [3, 6, 12]) {
    const asked = server.asked.length;
    expect([photo.state.retrySeconds, photo.state.isLeftToShopper]).toEqual([wait, false]);
    await pass(wait * 1000 - 1000);
    expect([photo.state.retrySeconds, server.asked.length]).toEqual([1, asked]);
    await pass(1000);
    expect(server.asked).toHaveLength(asked + 1);
  }
  expect([photo.drawn, photo.state.retrySeconds]).toEqual([[300, undefined], undefined]);
});

test.each([400, 401, 403, 404, 410, 422])('after a %i only the shopper tries again', async (status) => {
  const { view, pass, server } = setUp({ [small]: [{ status }, ok('300x200')] });
  const reconnect = new ValueNotifier(0);
  const handle = new GalleryImageHandle();
  expect(handle.canRetry).toBe(false);
  const photo = view({ handle, reconnect });
  await pass(10);
  reconnect.value++;
  await pass(3_600_000);
  expect(photo.state.status).toMatchObject({ phase: 'failed', status });
  expect([photo.state.isLeftToShopper, server.asked.length]).toEqual([true, 1]);
  handle.retry();
  await pass(10);
  expect(photo.drawn).toEqual([300, undefined]);
  expect([handle.canRetry, handle.rasterSize]).toEqual([false, { width: 300, height: 200 }]);
  photo.state.release();
  expect(handle.rasterSize).toBeUndefined();
});

test('nobody counts down for a photo that nobody sees; on return the count begins anew', async () => {
  const { view, pass, server, device } = setUp({ [small]: { status: 503 } });
  const photo = view();
  const { state } = photo;
  await pass(3010);
  expect([state.retrySeconds, server.asked.length]).toEqual([6, 2]);
  await pass(2000);
  const leaving: [() => void, () => void][] = [
    [() => photo.change({ active: false }), () => photo.change({ active: true })],
    [() => (device.state = 'paused'), () => (device.state = 'resumed')],
  ];
  for (const [leave, comeBack] of leaving) {
    leave();
    expect(state.retrySeconds).toBeUndefined();
    await pass(60_000);
    expect(server.asked).toHaveLength(2);
    comeBack();
    expect(state.retrySeconds).toBe(6);
  }
  state.release();
  await pass(60_000);
  expect(server.asked).toHaveLength(2);
});

test('a photo outside galleries waits for the shopper, or for the network to come back', async () => {
  const { view, pass, server } = setUp({ [small]: [{ status: 503 }, ok('300x200')] });
  const reconnect = new ValueNotifier(0);
  const photo = view({ gallery: false, reconnect });
  await pass(60_000);
  expect(server.asked).toHaveLength(1);
  reconnect.value++;
  await pass(10);
  expect(photo.drawn).toEqual([300, undefined]);
});

test('the network comes back: at once, or when the shopper does', async () => {
  const { view, pass, server, device } = setUp({
    [small]: [{ status: 503 }, { status: 503 }, ok('300x200')],
  });
  const reconnect = new ValueNotifier(0);
  const photo = view({ reconnect });
  await pass(10);
  reconnect.value++;
  await pass(10);
  expect([server.asked.length, photo.state.retrySeconds]).toEqual([2, 3]);
  device.state = 'hidden';
  reconnect.value++;
  await pass(10);
  expect(server.asked).toHaveLength(2);
  device.state = 'resumed';
  await pass(10);
  expect(photo.drawn).toEqual([300, undefined]);
});

test('what is on the screen stays while the same photo is loaded from elsewhere or once more', async () => {
  const newer = 'https://media/newer.webp';
  const { view, pass } = setUp({ [small]: ok('300x200'), [large]: { status: 503 }, [newer]: ok('240x160') });
  const photo = view({ fullUrl: large, retentionKey: '7/a' });
  await pass(10);
  expect([photo.drawn, photo.state.retrySeconds]).toEqual([[300, undefined], 3]);
  await pass(2999);
  photo.state.retryNow();
  expect([photo.drawn, photo.state.isRetried]).toEqual([[300, undefined], true]);

  photo.change({ url: newer, fullUrl: undefined });
  expect([photo.drawn, photo.state.isComplete]).toEqual([[300, undefined], false]);
  await pass(10);
  expect([photo.drawn, photo.state.isComplete]).toEqual([[240, undefined], true]);

  // The shop has told more of the photo, which gives it another name.
  photo.change({ retentionKey: '7/b' });
  expect([photo.drawn, photo.state.isComplete]).toEqual([[240, undefined], true]);

  photo.change({ url: 'https://media/unknown.webp', retentionKey: '8/b' });
  expect(photo.drawn).toEqual([undefined, undefined]);
});

test('views of one address share their attempts', async () => {
  const refusal = { status: 503, headAfter: 50 };
  const { view, pass, server } = setUp({ [small]: [refusal, refusal, ok('300x200')] });
  const page = view();
  const thumbnail = view({ card: true });
  const plain = view({ gallery: false });
  await pass(50);
  expect(server.asked).toHaveLength(1);
  await pass(3000);
  expect(plain.state.status.phase).toBe('waitingHeaders');
  await pass(50);
  expect([server.asked.length, page.state.retrySeconds, thumbnail.state.retrySeconds]).toEqual([2, 6, 6]);
  page.state.retryNow();
  await pass(10);
  expect(server.asked).toHaveLength(3);
  expect([page.drawn, thumbnail.drawn, plain.drawn]).toEqual(Array(3).fill([300, undefined]));
  expect([page, thumbnail, plain].map(({ state }) => state.status.phase)).toEqual(Array(3).fill('ready'));
});

test('without a network the views of one address do not stir each other up', async () => {
  const { view, pass, server } = setUp();
  for (let views = 0; views < 5; views++) view();
  for (let second = 0; second < 10; second++) await pass(1000);
  expect(server.asked.length).toBeLessThanOrEqual(3 * 5);
});

test('what is left in the books from an earlier load is no news about this one', async () => {
  const { view, pass, images, server } = setUp({
    [small]: [{ status: 503 }, { ...ok('300x200'), headAfter: 900 }],
    [large]: ok('900x600'),
  });
  const first = view();
  await pass(10);
  first.state.release();
  const second = view();
  void images.publicImageProvider(large).load(); // another photo gives notice of itself
  await pass(10);
  expect(second.state.status.phase).toBe('waitingHeaders');
  expect(server.asked).toEqual([small, small, large]);
});

test('every picture is let go once nobody shows it', async () => {
  const { view, pass, images, decoder } = setUp({
    [small]: ok('300x200'),
    [large]: { ...ok('900x600'), headAfter: 100 },
  });
  const photos = [0, 1, 2].map(() => view({ fullUrl: large, retentionKey: 'a' }));
  await pass(10);
  photos[0]?.state.release(); // in the middle of it
  photos[1]?.change({ fullUrl: undefined });
  await pass(400);
  photos[2]?.change({ fullUrl: 'https://media/unknown.webp' });
  for (const { state } of photos) state.release();
  await pass(400);

  for (const url of [small, large]) images.publicImageProvider(url).evict();
  expect(decoder.alive).toBe(2); // the shared previews
  for (let size = 1; size <= 24; size++) {
    images.previews.remember(small, DecodedPicture.of({ width: size, height: size, close: () => undefined }));
  }
  expect(decoder.alive).toBe(0);
});

test('a view is drawn again only when there is something new to see, at most once a frame', async () => {
  const { view, pass, images } = setUp({
    [small]: { chunks: ['300', 'x2', '00'] },
    [large]: ok('900x600'),
  });
  const { state } = view();
  let drawings = 0;
  state.addListener(() => drawings++);
  await pass(10);
  expect(drawings).toBeLessThanOrEqual(2);
  const before = drawings;
  await images.publicImageProvider(large).load();
  await pass(10);
  expect([drawings, images.transfers.hasListeners, images.previews.hasListeners]).toEqual([
    before,
    false,
    false,
  ]);
});

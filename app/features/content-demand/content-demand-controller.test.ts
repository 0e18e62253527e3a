/*
 * Drives the controller through a scene that holds a shop, the stored journal and the clocks. A
 * test shows a product page, calls an action, and compares what the shopper sees with the requests
 * sent and the journal kept. `scene.take()` hands over the requests since its last call, so it
 * also marks where the next step begins. `scene.restart()` goes on with a controller that knows
 * only what was stored.
 */
import { beforeEach, expect, test } from 'vitest';
import { ConnectionError } from '../../base/errors.ts';
import { ContentDemandScene, journalKey } from './content-demand-scene.testing.ts';
import { ContentQuality } from './content-quality.ts';

const hour = 3_600_000;
let scene: ContentDemandScene;
let product: number;

beforeEach(async () => {
  scene = new ContentDemandScene();
  product = scene.shop.catalog.examples.noPhoto;
  await scene.controller.initialize();
});

/**
 * Leaves out the judgement and the counts, so that `toEqual` can compare the rest as a whole.
 */
const shown = () => {
  const { status, message, hasIntent, canRequestAgain } = scene.controller.forProduct(product);
  return { status, message, hasIntent, canRequestAgain };
};

/** The answer to the next signal of this kind is lost on its way back. */
function loseAnswer(): void {
  // The shop handles the request before the error is thrown, so it has counted it. The hook stays
  // in place until a test sets another.
  scene.onRequest = async (name, ask) => {
    const answer = await ask();
    if (name !== 'request') return answer;
    throw new ConnectionError('The connection broke');
  };
}

test('one tap asks the shop once, and what became of it is known after a restart', async () => {
  await scene.present(product);
  // Both calls start before either has finished; the second finds the product in flight and
  // returns without a request.
  await Promise.all([scene.controller.request(product), scene.controller.request(product)]);
  expect(scene.controller.forProduct(product)).toMatchObject({
    status: 'admitted',
    subjects: ['عکس واقعی'],
    uniqueRequestCount: 1,
    hasIntent: true,
    canRequestAgain: false,
  });
  const signals = scene.take();
  expect(signals).toHaveLength(1);
  expect(signals[0]?.body).toMatchObject({ platform: 'flutter_android', outcome: 'content_gap' });
  expect(scene.journal).toMatchObject({
    schema_version: 2,
    intents: [],
    settled: [{ product_id: product, phase: 'confirmed' }],
  });

  // The restarted controller has no answer in memory, so `admitted` comes from the settled entry
  // in the journal. A further tap shows that entry and sends nothing.
  await scene.restart().initialize();
  expect(shown()).toMatchObject({ status: 'admitted', hasIntent: true });
  await scene.controller.request(product);
  expect(scene.take()).toEqual([]);
});

test('a request whose answer is lost is followed up with the very same request, also after a restart', async () => {
  const quality = await scene.present(product);
  loseAnswer();
  await scene.controller.request(product);
  expect(shown()).toMatchObject({
    status: 'uncertain',
    message: 'پاسخ قطعی دریافت نشد؛ وضعیت درخواست قبلی را بررسی کنید.',
  });
  const [first] = scene.take();
  expect(first?.headers['X-Zelvora-Quality-Snapshot']).toBe(quality.snapshotToken);

  // The connection works again before the restart, so the follow-up gets its answer.
  scene.onRequest = (_, ask) => ask();
  await scene.restart().initialize();
  // A request with a frozen body comes back as `uncertain` without a message; only a draft gets
  // one when the journal is read.
  expect(shown()).toMatchObject({ status: 'uncertain', message: undefined });
  await scene.controller.recover(product);
  const [second] = scene.take();
  expect(second?.body).toEqual(first?.body);
  // No page shows the product now, so no judgement goes along.
  expect(second?.headers).not.toHaveProperty('X-Zelvora-Quality-Snapshot');
  expect(shown().status).toBe('admitted');
  // Two sendings with the same intent id count as one request.
  expect(scene.shop.contentRequests.count(product)).toBe(1);
});

test('a draft that the shop sees otherwise stays on the phone until the page is fresh', async () => {
  const quality = await scene.quality(product);
  // Keeps the prototype, so the copy still behaves as a `ContentQuality`, and differs from the
  // shop's judgement in the revision alone. That is enough for the draft to be saved but not sent.
  const old = Object.assign(Object.create(ContentQuality.prototype) as ContentQuality, quality, {
    revision: 'b'.repeat(64),
  });
  await scene.present(product, { quality: old });
  await scene.controller.request(product);
  expect(shown()).toMatchObject({
    status: 'error',
    message: 'درخواست قبلی هنوز ارسال نشده است؛ برای ادامه، اطلاعات فعلی این کالا را بررسی کنید.',
  });
  expect(scene.take()).toEqual([]);

  await scene.restart().initialize();
  expect(shown()).toMatchObject({
    status: 'offline',
    message: 'درخواست قبلی هنوز ارسال نشده است؛ می‌توانید ارسال آن را ادامه دهید.',
  });
  // With a page that agrees with the shop, `recover` may send the stored draft, though it could
  // not have made one.
  await scene.present(product);
  await scene.controller.recover(product);
  expect(shown().status).toBe('admitted');
  expect(scene.take()).toHaveLength(1);
});

test('a shop that asks for patience is not asked again before its time', async () => {
  await scene.present(product);
  await scene.clock.advance(0); // until the shop has been told of the visit
  scene.shop.switches.set('content_rate_limited', 1);
  await scene.controller.request(product);
  expect(shown().status).toBe('pending');
  scene.take();
  // The wait lasts 30 seconds: 20 pass here and 10 more below. Setting the wall clock back an hour
  // in between neither shortens nor lengthens it.
  await scene.clock.advance(20_000);
  scene.later(-hour); // the shopper puts the phone's clock right
  await scene.controller.recover(product);
  expect([shown().status, scene.take()]).toEqual(['pending', []]);
  await scene.clock.advance(10_000);
  expect(shown()).toMatchObject({
    status: 'uncertain',
    message: 'اکنون می‌توانید وضعیت همان درخواست را دوباره بررسی کنید.',
  });
  await scene.controller.recover(product);
  expect(shown().status).toBe('admitted');
});

// A rejection allows a new request at once, whereas an admission makes the shopper wait a day.
test('a refusal for good opens the way to a new request', async () => {
  await scene.present(product);
  scene.shop.switches.set('content_gap_resolved', 1);
  await scene.controller.request(product);
  expect(shown()).toEqual({
    status: 'error',
    message: 'درخواست قبلی ثبت نشد. پس از بررسی اطلاعات فعلی کالا می‌توانید درخواست تازه‌ای بفرستید.',
    hasIntent: true,
    canRequestAgain: true,
  });
  const [refused] = scene.take();
  await scene.controller.requestAgain(product);
  const [next] = scene.take();
  // The new request has an identity of its own; it is not the refused one sent again.
  expect(next?.body.intent_id).not.toBe(refused?.body.intent_id);
  expect(shown().status).toBe('admitted');
});

test('after an admission a new request takes a day by the clock of the shop', async () => {
  await scene.present(product);
  await scene.controller.request(product);
  scene.take();
  // At 23 hours the shop's time is still short of a day after the admission, so the earlier answer
  // is shown again. Two hours later, at 25, a new request goes out and counts separately.
  scene.later(23 * hour);
  await scene.controller.requestAgain(product);
  expect([shown().status, scene.take()]).toEqual(['admitted', []]);
  scene.later(2 * hour);
  expect(shown().canRequestAgain).toBe(true);
  await scene.controller.requestAgain(product);
  expect([shown().status, scene.take().length]).toEqual(['admitted', 1]);
  expect(scene.shop.contentRequests.count(product)).toBe(2);
});

test('nothing is sent that could not be written down first, and nothing at all when the journal is unreadable', async () => {
  await scene.present(product);
  // The first write is that of the draft. When it fails the journal holds no intent, which is why
  // `hasIntent` is false.
  scene.failingWrites = 1;
  await scene.controller.request(product);
  expect(shown()).toMatchObject({
    status: 'error',
    message: 'نگهداری درخواست روی این دستگاه انجام نشد؛ این بار چیزی ارسال نکردیم.',
    hasIntent: false,
  });
  // A journal without its `settled` list is refused as a whole, rather than read as one with no
  // settled requests.
  scene.stored.set(journalKey, '{"schema_version":2,"intents":[]}');
  await scene.restart().initialize();
  expect(shown()).toMatchObject({
    status: 'error',
    message: 'درخواست‌های قبلی قابل خواندن نیستند؛ برای جلوگیری از ارسال دوباره، فعلاً درخواست تازه نفرستادیم.',
  });
  await scene.present(product);
  // The tap tries the reading again before it gives up, and then shows the shorter message of that
  // path.
  await scene.controller.request(product);
  expect(shown().message).toBe('درخواست‌های قبلی قابل خواندن نیستند؛ فعلاً درخواست تازه نفرستادیم.');
  expect(scene.take()).toEqual([]);
});

test('an answer that could not be written down is, by the next look, without asking the shop again', async () => {
  await scene.present(product);
  scene.onRequest = (name, ask) => {
    // The failure is armed only once the signal is on its way, so draft and frozen body are
    // written and just the settlement is lost.
    if (name === 'request') scene.failingWrites = 1;
    return ask();
  };
  await scene.controller.request(product);
  expect([shown().status, scene.journal.settled]).toEqual(['admitted', []]);
  scene.take();
  // The answer is still in memory; `recover` writes it to the journal and ends before the shop is
  // asked.
  await scene.controller.recover(product);
  expect(scene.journal.settled).toHaveLength(1);
  expect([shown().status, scene.take()]).toEqual(['admitted', []]);
});

// With nothing stored and no page shown, both actions end in an error and differ only in the
// message. Nothing may be written either.
test.each([
  ['recover', 'درخواستی برای پیگیری پیدا نشد؛ هنوز چیزی ارسال نشده است.'],
  ['request', 'ابتدا اطلاعات فعلی این کالا را بررسی کنید.'],
] as const)('%s without a page that shows what is missing', async (action, message) => {
  await scene.controller[action](product);
  expect(shown()).toEqual({ status: 'error', message, hasIntent: false, canRequestAgain: false });
  expect(scene.stored.size).toBe(0);
});

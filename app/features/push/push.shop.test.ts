/*
 * Runs the whole application against a sample shop and a test phone, and checks push from consent
 * to the opened notice. Before each test a shop, a folder and a phone are set up, and open starts
 * the application on them. The shop's push messages go straight into the phone's notifications.
 * The tests then change orders, consent, account or permission and wait until application, shop
 * and phone show the expected state. The last three tests cover the catalog, story and release
 * notices, which have objects of their own on the hub.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { answerCommand } from '../../../host/commands.ts';
import { shopNames } from '../../../host/shop-names.ts';
import { createTestPlatform, type TestPlatform } from '../../../host/test-platform.testing.ts';
import { isStranger } from '../../../sample-shop/http/stranger.ts';
import { type SampleShop, startSampleShop } from '../../../sample-shop/server.ts';
import type { AppState } from '../../app-state/app-state.ts';
import type { ForegroundOrderNotice } from '../../app-state/events/order-hints.ts';
import { WholeAppState } from '../../app-state/whole-app-state.testing.ts';
import { StoreRepository } from '../../data/store-repository.ts';

const sara = '+989120000001';
const mina = '+989120000003';

let sample: SampleShop;
let folder: string;
let phone: TestPlatform;
let hub: AppState;

beforeEach(async () => {
  sample = await startSampleShop({ products: 50 });
  folder = mkdtempSync(join(tmpdir(), 'zelvora-push-'));
  // The callback reads the variable phone when a message arrives, so after a restart within a test
  // the messages reach the new phone.
  sample.shop.pushInstallations.listen(
    ({ target, payload }) => void phone.host.notifications.receive(target, payload),
  );
  await open();
});
afterEach(async () => {
  // The application and the phone end first, while the shop they talk to is still there.
  await close();
  await sample.close();
  rmSync(folder, { recursive: true, force: true });
});

/** `closed` is what happens on the phone before the application is there. */
async function open(closed = async (): Promise<void> => undefined): Promise<void> {
  // A second open within a test gets the same folder and the same shop, and so stands for a
  // restart on the same device.
  phone = createTestPlatform({ names: shopNames(sample.port), folder });
  await closed();
  // Built only after the closed step, so whatever happens there meets a phone without a running
  // application.
  hub = new WholeAppState(new StoreRepository(phone.platform), { platform: phone.platform });
  await hub.initialize();
  await expect.poll(() => hub.push).toBeDefined();
}

async function close(): Promise<void> {
  hub.repository.dispose();
  await phone.dispose();
}

async function signIn(person: string): Promise<void> {
  expect(await hub.auth.requestOtp(person, false)).toBe(true);
  // The code comes from the last text message the sample shop sent to this number. If there is
  // none, the empty code makes the sign-in fail here and not somewhere later.
  expect(await hub.auth.verifyOtp(sample.shop.textMessages.last.get(person)?.code ?? '')).toBe(true);
}

/**
 * Polls, because the passes go on in the background after consent or sign-in has returned.
 */
const becomes = (status: string) => expect.poll(() => hub.push?.status).toBe(status);
const registrations = (account: number) => sample.shop.pushInstallations.of(account).length;
/**
 * Account 101 is the one that the first shopper signs in to; the second has 103.
 */
const newestOrder = () => Number(sample.shop.orders.page(101, 1).items[0]?.id);
const command = (...words: string[]) => answerCommand(phone.host, ['push', ...words]);

test('a shopper hears of her order once, where she is, and opens it with one tap', async () => {
  await signIn(sara);
  // Signing in is not enough: without consent the controller wants no session.
  expect(hub.push?.status).toBe('disabled');
  await hub.setPushConsent(true);
  await becomes('ready');
  expect(registrations(101)).toBe(1);

  // In front, the application tells it by itself.
  const told: ForegroundOrderNotice[] = [];
  hub.orderNotices.listen((notice) => told.push(notice));
  sample.shop.orders.change(newestOrder(), { status: 'shipped' });
  await expect.poll(() => told.map(({ order }) => order?.message)).toEqual(['وضعیت سفارش شما · تحویل شده']);
  await expect.poll(() => phone.host.notifications.badge).toBe(1);
  // The application has told of the change itself, so the phone must not show it as well.
  expect(phone.host.notifications.shown).toEqual([]);

  // Behind, the phone does.
  await phone.host.device.change({ state: 'paused' });
  sample.shop.orders.change(newestOrder(), { status: 'completed' });
  await expect
    .poll(() => phone.host.notifications.shown.map(({ text }) => text))
    .toEqual(['وضعیت سفارش شما · تکمیل شده']);
  const [{ id = '' } = {}] = phone.host.notifications.shown;
  await phone.host.device.change({ state: 'resumed' });
  await command('tap');
  // The opened event must be the very one whose notification the phone showed, not merely some
  // event.
  await expect.poll(() => hub.takeOpenedPush()?.eventId).toBe(id);
  // Still one: the change made while the application was paused was not told a second time inside
  // it.
  expect(told).toHaveLength(1);
});

test('a notification that is tapped while the application is closed leads to its order at the next start', async () => {
  await signIn(sara);
  await hub.setPushConsent(true);
  await becomes('ready');
  await close();
  let tapped = '';
  await open(async () => {
    // The registration was not ended by closing the application, so the shop still sends to this
    // phone.
    sample.shop.orders.change(newestOrder(), { status: 'completed' });
    tapped = phone.host.notifications.shown[0]?.id ?? '';
    await command('tap');
  });
  await becomes('ready');
  await expect.poll(() => hub.takeOpenedPush()?.eventId).toBe(tapped);
  // Also fails for the empty fallback, so the test can't pass when no notification was shown.
  expect(tapped).toMatch(/^wp-panel:/);
});

test('the registration of a session that has ended is ended at the shop, before anybody else is registered', async () => {
  await signIn(sara);
  await hub.setPushConsent(true);
  await becomes('ready');
  await hub.setPushConsent(false);
  // No polling here: once the withdrawal of consent has returned, the registration must be gone
  // and nothing may be pending.
  expect([registrations(101), hub.push?.cleanupPending]).toEqual([0, false]);
  await hub.setPushConsent(true);
  await becomes('ready');

  // Makes the shop refuse the ending with a 503, so the entry stays in the journal and
  // cleanupPending turns true.
  sample.shop.faults.plan('DELETE /app-api/push/installations/*', { kind: 'refuse', status: 503 }, 1);
  await hub.setPushConsent(false);
  await expect.poll(() => hub.push?.cleanupPending).toBe(true);
  expect(hub.push?.message).toBe('نمایش اعلان متوقف است؛ قطع اتصال قبلی هنوز تأیید نشده است.');
  await hub.auth.logout();
  await signIn(mina);
  await hub.setPushConsent(true);
  // Being ready proves the order, as a pass connects only when no cleanup is pending. The first
  // shopper's entry was ended with the lease the journal had kept for her session.
  await becomes('ready');
  expect([registrations(101), registrations(103)]).toEqual([0, 1]);
});

test('without permission nothing is registered until the shopper gives it', async () => {
  await command('deny');
  await signIn(sara);
  await hub.setPushConsent(true);
  await becomes('permissionRequired');
  // The missing permission stops _connect before it asks for an installation id, so the shop hears
  // nothing.
  expect(registrations(101)).toBe(0);
  expect(await hub.openOrderNotificationSettings()).toBe(true);
  // The session is unchanged, so only retry starts a new pass. Its end is awaited, which is why
  // the status can be checked without polling.
  await hub.push?.synchronize({ retry: true });
  expect(hub.push?.status).toBe('ready');
});

test.skipIf(isStranger)('the offline catalog is renewed beside the application, and in it', async () => {
  const subscription = hub.catalogSubscription;
  await expect.poll(() => subscription?.visible).toBe(true);
  await subscription?.sync({ enable: true });
  expect(subscription?.trialStatus).toEqual({
    requested: true,
    subscribed: true,
    retired: false,
    dark: false,
  });
  expect(phone.host.notifications.kept.topics).toEqual(['zelvora_catalog_refresh']);
  // The application's own renewal may get ahead of it; then the phone asks again.
  for (const where of ['', 'page']) {
    // Polled because one request may find nothing left to renew; both ways of asking must get this
    // answer in the end.
    await expect.poll(() => command('catalog', where)).toBe('The catalog is new');
  }
  await subscription?.sync({ enable: false });
  expect(subscription?.trialStatus.retired).toBe(true);
  // Giving up the subscription must leave neither the topic nor the registration behind on the
  // phone.
  expect(phone.host.notifications.kept).toMatchObject({ topics: [], registered: false });
});

test('a story whose notice is tapped can be shown', async () => {
  const stories = hub.storyPush;
  const id = 'a'.repeat(64);
  await expect.poll(() => stories?.visible).toBe(true);
  await stories?.setEnabled(true);
  expect([stories?.enabled, stories?.message]).toEqual([
    true,
    'با انتشار هر نگاه، روی این دستگاه باخبر می‌شوید.',
  ]);
  await command('story', id);
  await command('tap');
  await expect.poll(() => stories?.openedStoryId).toBe(id);
  await stories?.setEnabled(false);
  // Switching off also forgets the story that was opened, not just the topic.
  expect([stories?.openedStoryId, stories?.requested, phone.host.notifications.kept.topics]).toEqual([
    undefined,
    false,
    [],
  ]);
});

test('the phone tells of a new version once the shopper wants it', async () => {
  const releases = hub.directReleasePush;
  await releases?.sync({ enable: true });
  expect(releases?.phase).toBe('ready');
  await command('release', '2100000001');
  // The smaller number comes second, and the description must end up naming 57.
  await command('release', '57');
  await expect.poll(() => releases?.description).toBe('فعال است. آخرین پیام انتشار برای نسخهٔ 57 دریافت شد.');
  await releases?.sync({ enable: false });
  expect([releases?.phase, phone.host.notifications.kept.topics]).toEqual(['off', []]);
});

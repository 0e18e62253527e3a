/*
 * Checks what the update bar says and how orders reach the update service. The bar is a plain
 * function of a status and a time, so a table of cases covers it. The rest runs `DirectUpdates` in
 * a root scene with a service that notes its orders, and calls `settle` to let queued promises
 * finish before looking. The same scene shows which pages lie open and what the gates make of
 * them.
 */
import { expect, test } from 'vitest';
import { ChangeNotifier } from '../../base/change-notifier.ts';
import { settle } from '../../base/fake-clock.testing.ts';
import type { BackgroundUpdateController } from '../../features/updates/background-update-controller.ts';
import {
  BackgroundUpdateStatus,
  type UpdateCandidate,
} from '../../features/updates/background-update-status.ts';
import { DirectUpdates, updateBanner } from './direct-updates.ts';
import { RootScene } from './root-scene.testing.ts';

const day = 86_400_000;
const now = 100 * day;
const latest = { versionCode: 2 } as UpdateCandidate;
const idle = new BackgroundUpdateStatus();
/**
 * Version 1 is installed, version 2 has been out for a day. Each row of the table changes only
 * what it is about.
 */
const known = { ...idle, enabled: true, latest, installedVersionCode: 1, outdatedSince: now - day };

// The week has to be exceeded: 604,800,000 ms is not urgent yet, one second more is. A package
// that is ready needs no `latest`, but a service that is off silences even that.
test.each<[string, Partial<BackgroundUpdateStatus>, string | undefined, boolean?]>([
  ['a newer version', {}, 'نسخهٔ تازهٔ برنامه در دسترس است.', false],
  ['exactly a week', { outdatedSince: now - 7 * day }, 'نسخهٔ تازهٔ برنامه در دسترس است.', false],
  ['more than a week', { outdatedSince: now - 7 * day - 1000 }, 'نسخهٔ برنامهٔ شما قدیمی است.', true],
  ['ready', { verifiedReady: true, latest: undefined }, 'به‌روزرسانی آمادهٔ نصب است.', false],
  ['the same version', { installedVersionCode: 2 }, undefined],
  ['not known since when', { outdatedSince: undefined }, undefined],
  ['a service that is off', { enabled: false, verifiedReady: true }, undefined],
])('the bar for %s', (_, status, text, isUrgent) => {
  // Without a banner both values are undefined, which fits the rows that leave out the last
  // column.
  const banner = updateBanner({ ...known, ...status }, now);
  expect([banner?.text, banner?.isUrgent]).toEqual([text, isUrgent]);
});

/** An update service that writes down its orders. */
class Service extends ChangeNotifier {
  status = { ...idle, openRequested: true };
  errorCode: string | undefined;
  mandatoryUpdate = false;
  readonly orders: string[] = [];

  async beginVisit() {
    this.orders.push('visit');
  }
  async configure(manifest: string | undefined, { enabled }: { enabled: boolean }) {
    this.orders.push(`${manifest} ${enabled}`);
  }
  /**
   * Hands out the request once: it returns the old flag and clears it, so a second call gives
   * false.
   */
  async consumeOpenRequest() {
    const { openRequested } = this.status;
    this.status = { ...this.status, openRequested: false };
    return openRequested;
  }
}

async function open() {
  const scene = await new RootScene().open();
  const service = new Service();
  const updates = new DirectUpdates(scene.root, service as unknown as BackgroundUpdateController);
  return { scene, service, updates };
}

test('the service hears where releases are announced, once for each place and again after a failure', async () => {
  const { scene, service, updates } = await open();
  updates.start();
  updates.configure();
  await settle();
  // `start` configures by itself. The second call finds the same place, 'none', and adds no order.
  expect(service.orders).toEqual(['visit', 'undefined false']);
  scene.hub.directUpdateConfiguration = { manifest: 'm' };
  // The service takes the order but reports an error, so the place is forgotten and the next call
  // tries it again.
  service.errorCode = 'busy';
  updates.configure();
  await settle();
  service.errorCode = undefined;
  updates.configure();
  // Adds nothing, as the place is remembered when the order is queued and not when it is done.
  updates.configure();
  await settle();
  expect(service.orders.slice(2)).toEqual(['m true', 'm true']);
});

test('the page of updates opens once, and not while the store is closed', async () => {
  const { scene, service, updates } = await open();
  // A held store stops the request before it is consumed, so it is still there when the store
  // opens.
  scene.hub.clientSupport.set({ isHeld: true });
  void updates.openIfRequested();
  await settle();
  expect(scene.pages).toEqual([]);
  scene.hub.clientSupport.set({ isHeld: false });
  service.status = { ...service.status, verifiedReady: true };
  void updates.openIfRequested();
  await settle();
  // The page lies open already, so this call returns without a page or another visit.
  void updates.open({ requestDownloadSha: 'b' });
  await settle();
  // The one visit comes from opening the page with a package ready; `start` was never called here.
  expect([scene.pages, service.orders, scene.root.gates.isUpdateOpen]).toEqual([
    [{ kind: 'update', controller: service }],
    ['visit'],
    true,
  ]);
  // Closing the page settles its result, and only then is the mark in the gates taken back.
  scene.root.navigator.pop();
  await settle();
  expect(scene.root.gates.isUpdateOpen).toBe(false);
});

test('a notification that is tapped while the page of updates lies open does not bring it back later', async () => {
  const { scene, service, updates } = await open();
  void updates.openIfRequested();
  await settle();
  service.status = { ...service.status, openRequested: true };
  // The request is consumed before `open` finds the page lying there. Were it left standing, the
  // call after the pop would bring the page back.
  void updates.openIfRequested();
  scene.root.navigator.pop();
  await settle();
  void updates.openIfRequested();
  await settle();
  expect(scene.pages).toEqual([]);
});

test('the page of updates is not opened over itself, also when the shopper came there another way', async () => {
  const { scene, service, updates } = await open();
  const page = scene.root.navigator.open({ name: '#update', view: () => 'updates' });
  expect(scene.root.gates.isClear).toBe(false); // nor does the bar above the pages lead there
  void updates.openIfRequested();
  await settle();
  // The request is spent, though no second page has come over the one opened by hand.
  expect([scene.pages, service.status.openRequested]).toEqual([['updates'], false]);
  page.close();
  expect(scene.root.gates.isClear).toBe(true);
});

test('a phone that can not forget a tapped notification is asked once for each of its notices', async () => {
  const { service, updates } = await open();
  let asked = 0;
  // The request is never cleared, and asking raises a notice that leads straight back to asking.
  // The mark that a request is being taken breaks this circle.
  service.consumeOpenRequest = async () => {
    // The limit lets the test end with a wrong count, instead of running on, if that mark ever
    // stops working.
    if (++asked < 50) service.notifyListeners();
    return false;
  };
  service.addListener(() => void updates.openIfRequested());
  for (let notice = 0; notice < 3; notice++) {
    service.notifyListeners();
    await settle();
  }
  // Three notices, three questions: the notices raised while asking add none.
  expect(asked).toBe(3);
});

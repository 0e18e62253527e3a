/*
 * Checks when the website is told, over a socket, that a visitor who followed its link has the
 * list of products in view. Each test gets a freshly opened scene whose platform hands out
 * scripted sockets and collects them in `sockets`, so `told()` gives every requested address
 * followed by what was sent there. The tests then vary what stands between the link and the list.
 */
import { beforeEach, expect, test } from 'vitest';
import { StoreTab } from '../../app-state/store-tab.ts';
import { buildSettings } from '../../base/build-settings.ts';
import { settle } from '../../base/fake-clock.testing.ts';
import { ScriptedSocket } from '../../data/live/live-scene.testing.ts';
import type { SocketRequest } from '../../platform/platform.ts';
import { RootScene } from './root-scene.testing.ts';

/**
 * Thirty-two hexadecimal digits. The tests of the link intake show that an id of `1` opens
 * nothing.
 */
const id = '0a'.repeat(16);
const link = `https://${buildSettings.storeHost}/shop/#zv-open=${id}`;

let scene: RootScene;
let sockets: ScriptedSocket[];
beforeEach(async () => {
  scene = new RootScene();
  sockets = [];
  const connect = async (request: SocketRequest) => {
    const socket = new ScriptedSocket(request);
    sockets.push(socket);
    socket.say('{"event":"received"}');
    return socket;
  };
  // The services read `platform.sockets` only when a connection is opened, so it can still be put
  // in place after the scene was built.
  Object.assign(scene.root.platform, { sockets: { connect } });
  await scene.open();
});

const told = () => sockets.flatMap(({ request, sent }) => [request.url, ...sent]);
const confirmation = [`wss://${buildSettings.storeHost}/app/connect`, { op: 'opened', id }];

test('the website hears of its visitor once the list of products is seen', async () => {
  await scene.link(link);
  await settle();
  expect([told(), sockets[0]?.closed]).toEqual([confirmation, true]);
  await scene.link(link);
  await settle();
  expect(sockets.length).toBe(1);
});

test.each<[string, () => void, () => void]>([
  ['another tab', () => scene.hub.selectTab(StoreTab.cart), () => scene.hub.selectTab(StoreTab.products)],
  ['a page', () => void scene.root.pages.open({ kind: 'rates' }), () => scene.root.navigator.pop()],
  [
    'the background',
    () => {
      scene.device.state = 'paused';
    },
    () => {
      scene.device.state = 'resumed';
    },
  ],
  [
    'a suspension',
    () => scene.hub.clientSupport.set({ accountSuspended: true }),
    () => scene.hub.clientSupport.set({ accountSuspended: false }),
  ],
])('%s keeps the list out of sight; the website hears when it is back in time', async (_, hide, show) => {
  // The link is handled synchronously up to the choice of the products tab, so `hide` takes the
  // list away before anything awaited can run.
  const opened = scene.link(link);
  hide();
  await opened;
  await settle();
  expect(told()).toEqual([]);
  show();
  await settle();
  expect(told()).toEqual(confirmation);
});

test('who goes on to another place of the shop has left the list for good', async () => {
  const opened = scene.link(link);
  scene.hub.selectTab(StoreTab.cart);
  await opened;
  // Opening a link to anything but the plain shop page discards the pending visit, so going back
  // to the products tab tells nothing.
  await scene.link(`https://${buildSettings.storeHost}/my-account/`);
  scene.hub.selectTab(StoreTab.products);
  await settle();
  expect(told()).toEqual([]);
});

/*
 * Tests ExchangeDialogState against a scripted radio: phone notes each call the dialog makes, and
 * say plays the radio's events back under the session that was begun last. The last test scripts
 * nothing and lets two test platforms share a directory as their air. The dialog class keeps its
 * current instance and its session counter in static fields, which live on from test to test, so
 * no test relies on a particular session number of a dialog.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { ChannelMethod } from '../../../host/host-channels.ts';
import { createTestPlatform } from '../../../host/test-platform.testing.ts';
import { sampleProduct } from '../../data/scripted-shop.testing.ts';
import { Product } from '../../domain/product.ts';
import { HostError, type HostValue } from '../../platform/platform.ts';
import { ExchangeDialogState } from './exchange-dialog-state.ts';

const channel = 'zelvora/product-ble';

function board(id: number, sku = '') {
  return new Product(sampleProduct(id, { sku }));
}

/**
 * One answer serves all four methods; true means that the phone has taken the call.
 */
function phone(answer: ChannelMethod = () => true) {
  const asked: (readonly [string, HostValue])[] = [];
  const note =
    (method: string): ChannelMethod =>
    (argument, page) => {
      asked.push([method, argument]);
      return answer(argument, page);
    };
  const { platform, host, dispose } = createTestPlatform({
    channels: {
      [channel]: { send: note('send'), scan: note('scan'), read: note('read'), stop: note('stop') },
    },
  });
  onTestFinished(dispose);
  const open = (product?: Product) => {
    const dialog = new ExchangeDialogState(platform.channels, product);
    onTestFinished(() => dialog.dispose());
    return dialog;
  };
  /** What the radio says of the session that was begun last. */
  const say = (event: Readonly<Record<string, HostValue>>) => {
    // Only send and scan begin a session, so read and stop are passed over in the search. The
    // event is spread last, so a test can put another session number in its place.
    const session = asked.findLast(([method]) => method === 'send' || method === 'scan')?.[1];
    return host.channels.invoke(channel, 'state', { ...(session as object), ...event });
  };
  return { asked, open, say };
}

test('only a product code that a radio can carry goes along', async () => {
  const { asked, open } = phone();
  // The space is trimmed off, which leaves 8 digits, and 13 digits still pass. The other three
  // stay at home: 14 digits are too many, one has a letter, and 5 digits are too few.
  for (const sku of [' 12345678', '1234567890123', '12345678901234', '12345A78', '12345']) {
    await open(board(7, sku)).start();
  }
  // Each new dialog ends the one before, so stop calls lie between the send calls and are left out
  // here.
  const sent = asked.filter(([method]) => method === 'send').map(([, argument]) => argument);
  // The session numbers keep rising across dialogs, so they are set to 0 before comparing.
  expect(sent.map((argument) => ({ ...(argument as object), session: 0 }))).toEqual([
    { session: 0, productId: 7, sku: '12345678' },
    { session: 0, productId: 7, sku: '1234567890123' },
    { session: 0, productId: 7 },
    { session: 0, productId: 7 },
    { session: 0, productId: 7 },
  ]);
});

test('the codes of phones nearby are listed as far as they are codes, and one of them can be picked', async () => {
  const { asked, open, say } = phone();
  const dialog = open();
  await dialog.start();
  const valid = ['100001', '100002', '100003', '100004', '100005', '100006', '100007', '100008'];
  // The first row shows the limit of six. In the second, 100001 comes twice among the first six,
  // so five codes remain. In the third a number, 5 digits, 14 digits and digits of another script
  // all fall away. The last leaves two codes for the steps below.
  for (const [codes, listed] of [
    [valid, valid.slice(0, 6)],
    [['100001', ...valid.slice(0, 6)], valid.slice(0, 5)],
    [[100001, '12345', '12345678901234', '١٢٣٤٥٦'], []],
    [valid.slice(0, 2), valid.slice(0, 2)],
  ] satisfies [HostValue, string[]][]) {
    await say({ state: 'scanning', codes });
    expect(dialog.codes).toEqual(listed);
  }
  // Three things that must change nothing: codes that are no list, an event meant for a sender,
  // and a pick of a code that is not listed.
  await say({ state: 'scanning', codes: 'none' });
  await say({ state: 'advertising', code: '100001' });
  await dialog.pick('100007');
  expect([dialog.state, dialog.codes.length, dialog.code]).toEqual(['scanning', 2, undefined]);

  await dialog.pick('100002');
  // After the pick the dialog is reading, so neither a late scan result nor a second pick counts,
  // and read is asked only once.
  await say({ state: 'scanning', codes: valid });
  await dialog.pick('100001');
  expect([dialog.state, dialog.codes]).toEqual(['reading', []]);
  expect(asked.map(([method]) => method)).toEqual(['scan', 'read']);
});

test('only the plain link to a product is taken from another phone', async () => {
  const { asked, open, say } = phone();
  const dialog = open();
  // Runs one whole exchange. Each ends its session, so the same dialog can start again.
  const receive = async (url: HostValue) => {
    await dialog.start();
    await say({ state: 'scanning', codes: ['123456'] });
    await dialog.pick('123456');
    await say({ state: 'received', url });
    return [dialog.state, dialog.link?.productId, dialog.running];
  };
  const link = 'https://app.zelvora.example/product/id/42/';
  expect(await receive(link)).toEqual(['received', 42, false]);
  // Each differs from the plain form in one point: a query, a fragment, no closing slash, a
  // written port, another scheme, another host, a name in place of the id, the id 0, and something
  // that is no text.
  for (const url of [
    `${link}?a=1`,
    `${link}#gallery`,
    'https://app.zelvora.example/product/id/42',
    'https://app.zelvora.example:443/product/id/42/',
    'http://app.zelvora.example/product/id/42/',
    'https://zelvora.example/product/id/42/',
    'https://app.zelvora.example/product/esp32/',
    'https://app.zelvora.example/product/id/0/',
    42,
  ]) {
    expect([url, ...(await receive(url))]).toEqual([url, 'invalid', undefined, false]);
  }
  // The phone itself ended these exchanges, so there was nothing left to stop.
  expect(asked.filter(([method]) => method === 'stop')).toEqual([]);
});

test.each<[string, ChannelMethod]>([
  ['refuses', () => false],
  ['fails', () => Promise.reject(new HostError('radio'))],
])('a phone that %s ends the attempt, and the next one is new', async (_, answer) => {
  let works = false;
  // Until works is set, stop is answered in the same bad way as send, so a stop that fails must
  // not disturb the dialog either.
  const { asked, open, say } = phone((argument, page) => works || answer(argument, page));
  const dialog = open(board(5));
  await dialog.start();
  expect([dialog.state, dialog.running]).toEqual(['failed', false]);
  works = true;
  await dialog.start();
  // Five digits are no code, so the event is dropped and the dialog goes on starting.
  await say({ state: 'advertising', code: '12345' });
  expect(dialog.state).toBe('starting');
  await say({ state: 'advertising', code: '123456' });
  expect([dialog.state, dialog.code]).toEqual(['advertising', '123456']);
  await say({ state: 'expired' });
  expect([dialog.state, dialog.code, dialog.running]).toEqual(['expired', undefined, false]);
  expect(asked.map(([method]) => method)).toEqual(['send', 'stop', 'send']);
});

test('a new dialog takes the radio from the one before, whose end then changes nothing', async () => {
  const { asked, open, say } = phone();
  const first = open(board(5));
  await first.start();
  const second = open();
  // Making the second dialog has already stopped the first, which can no longer start: no second
  // send appears.
  await first.start();
  expect([first.running, asked.map(([method]) => method)]).toEqual([false, ['send', 'stop']]);
  await second.start();
  // The first has no session left, so no stop goes out that could end the second one's scan, and
  // the second must still hear the radio afterwards.
  first.dispose();
  await say({ state: 'scanning', codes: ['123456'] });
  expect(second.codes).toEqual(['123456']);
  // No session ever has the number 0, so this counts as news of a foreign exchange.
  await say({ session: 0, state: 'disabled' });
  expect(second.state).toBe('scanning');
  second.dispose();
  // dispose does not wait for the phone, so the stop has to be waited for here. After that nobody
  // listens on the channel.
  await expect.poll(() => asked.at(-1)?.[0]).toBe('stop');
  await expect(say({ state: 'scanning', codes: [] })).rejects.toThrow('No handler');
});

test('a phone reads from the air what another one sends, as long as it sends', async () => {
  const air = mkdtempSync(join(tmpdir(), 'zelvora-air-'));
  onTestFinished(() => rmSync(air, { recursive: true }));
  const [sender, receiver] = [createTestPlatform(), createTestPlatform()];
  for (const { host, dispose } of [sender, receiver]) {
    // What one phone sends reaches the other through this directory, so both need the same one.
    host.phone.air = air;
    onTestFinished(dispose);
  }
  // One application has one dialog, and both phones are in this process: the sender speaks for itself.
  const send = (method: string, more = {}) =>
    sender.platform.channels.invoke(channel, method, { session: 1, ...more });
  await send('send', { productId: 42, sku: '20301045' });

  const dialog = new ExchangeDialogState(receiver.platform.channels);
  onTestFinished(() => dialog.dispose());
  // The code sent along as sku is the one the receiver lists. For the failing round the sender
  // stops after it was listed but before it is picked, so there is nothing left to read.
  const receive = async (end: string) => {
    await dialog.start();
    await expect.poll(() => dialog.codes).toEqual(['20301045']);
    if (end === 'failed') await send('stop');
    await dialog.pick('20301045');
    await expect.poll(() => dialog.state).toBe(end);
  };
  await receive('received');
  expect(dialog.link?.productId).toBe(42);
  // The round before has ended its session, so the same dialog starts a second one; the sender is
  // still sending until receive stops it.
  await receive('failed');
});

/*
 * Checks how `scanCode` turns the host's answers into a result, a message or silence. `scanWith`
 * starts a scan over a fake channel and records what the host was asked and what the shopper was
 * told. The lock on the camera belongs to the module and is shared by the tests, so a scan left
 * pending would make the following ones return nothing.
 */
import { expect, onTestFinished, test } from 'vitest';
import { deferred } from '../../base/deferred.ts';
import { HostError, type HostValue, NoHandlerError } from '../../platform/platform.ts';
import { type ScanPurpose, scanCode } from './code-scan.ts';

/**
 * `scanCode` runs up to its first wait before this returns, so the camera is already taken when a
 * test starts the next scan.
 */
function scanWith(reply: () => HostValue | Promise<HostValue>, purpose: ScanPurpose = 'scan') {
  const view = { mounted: true, isCurrent: true };
  const asked: string[] = [];
  const told: string[] = [];
  const result = scanCode(purpose, {
    view,
    channels: {
      invoke: async (...[channel, method]) => {
        asked.push(`${channel} ${method}`);
        return reply();
      },
    },
    // Accepts by the beginning alone, so that a refused text starting with "good" must have failed
    // an earlier check.
    read: (text) => (text.startsWith('good') ? text : undefined),
    ...(purpose === 'preparePeer' && { ready: 'ready' }),
    showFailure: async (message) => told.push(message),
  });
  return { view, asked, told, result };
}

const camera = 'دوربین در دسترس نیست. پس از آزاد شدن دوربین دوباره امتحان کنید.';
const noProduct = 'این کد، پیوند کالای زلورا نیست.';
const noPairing = 'کد اتصال را از دستگاه دیگر اسکن کنید.';

// The long address has 4 + 2045 = 2049 characters, one above the limit. `more: 1` gives a found
// answer three keys instead of two and a ready answer two instead of one; the first counts as a
// wrong code, the second as a camera that is not available.
test.each<[ScanPurpose, HostValue, string | undefined, string?]>([
  ['scan', { state: 'found', url: 'good' }, 'good'],
  ['pair', { state: 'found', payload: 'good' }, 'good'],
  ['preparePeer', { state: 'ready' }, 'ready'],
  ['scan', { state: 'cancelled' }, undefined],
  ['scan', { state: 'found', url: 'bad' }, undefined, noProduct],
  ['scan', { state: 'found', payload: 'good' }, undefined, noProduct],
  ['scan', { state: 'found', url: `good${'x'.repeat(2045)}` }, undefined, noProduct],
  ['pair', { state: 'found', payload: 'good', more: 1 }, undefined, noPairing],
  ['envelope', { state: 'invalid' }, undefined, 'کد انتقال را از دستگاه دیگر اسکن کنید.'],
  ['preparePeer', { state: 'ready', more: 1 }, undefined, camera],
  ['scan', { state: 'ready' }, undefined, camera],
  ['scan', { state: 'permission' }, undefined, 'برای اسکن کد، دسترسی به دوربین را در تنظیمات برنامه بدهید.'],
  [
    'scan',
    { state: 'timeout' },
    undefined,
    'کدی خوانده نشد. نور و فاصلهٔ دوربین را تنظیم کنید و دوباره امتحان کنید.',
  ],
  ['scan', { state: 7 }, undefined, camera],
  ['scan', null, undefined, camera],
  ['scan', ['found'], undefined, camera],
])('%s: the answer %j gives %s', async (purpose, reply, result, message) => {
  const scan = scanWith(() => reply, purpose);
  expect(await scan.result).toBe(result);
  expect(scan.told).toEqual(message === undefined ? [] : [message]);
  expect(scan.asked).toEqual([`zelvora/product-qr ${purpose}`]);
});

// These two errors end as a message, while the plain `Error` in the next test is passed on to the
// caller.
test.each([new HostError('broken'), new NoHandlerError('zelvora/product-qr', 'scan')])(
  'a phone without a scanner has no camera: %s',
  async (error) => {
    const scan = scanWith(() => Promise.reject(error));
    expect(await scan.result).toBeUndefined();
    expect(scan.told).toEqual([camera]);
  },
);

test('there is one camera, and whoever has left hears nothing more of it', async () => {
  const reply = deferred<HostValue>();
  // Ends the first scan even if an expectation fails, so that the camera does not stay taken.
  onTestFinished(() => reply.resolve(null));
  const first = scanWith(() => reply.promise);
  const second = scanWith(() => ({ state: 'found', url: 'good' }), 'scan');
  expect(await second.result).toBeUndefined();
  expect([second.asked, second.told]).toEqual([[], []]);

  // Set before the answer arrives: the view is checked again after the wait, and so the message
  // about the permission is not shown.
  first.view.isCurrent = false;
  reply.resolve({ state: 'permission' });
  expect(await first.result).toBeUndefined();
  expect(first.told).toEqual([]);

  const failing = scanWith(() => Promise.reject(new Error('The host is gone')));
  await expect(failing.result).rejects.toThrow('The host is gone');
  // The camera is free again after each of them.
  expect(await scanWith(() => ({ state: 'found', url: 'good' })).result).toBe('good');
});

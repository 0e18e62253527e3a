/*
 * Checks how `BrowserDevice` turns the events of a browser window into what a phone would report:
 * its state, the back step, links, the clipboard and sharing. Most of it drives the real window
 * with made events and replaced browser functions, with an empty object for the host where no call
 * to it is expected. One test uses a complete test platform instead.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { BrowserDevice } from './browser-device.ts';
import { createBrowserTestPlatform } from './browser-test-platform.testing.ts';
import type { HostCalls } from './contract.ts';

/**
 * The state a device starts from; the first change is measured against `resumed`.
 */
const report = {
  state: 'resumed',
  dark: false,
  reducedMotion: false,
  accessibleNavigation: false,
  boldText: false,
  highContrast: false,
  textSizes: [],
} as const;

test('a window is inactive once it was left for another one, and hidden and then paused when nobody can see it', () => {
  let touched = false;
  let focused = false;
  let hidden = false;
  vi.spyOn(document, 'hasFocus').mockImplementation(() => focused);
  vi.spyOn(navigator.userActivation, 'hasBeenActive', 'get').mockImplementation(() => touched);
  vi.spyOn(document, 'hidden', 'get').mockImplementation(() => hidden);
  const device = new BrowserDevice({} as HostCalls['device'], report);
  const states: string[] = [];
  device.addListener(() => states.push(device.state));
  const settings = device.settings;
  // Leaves `touched` as it was unless it is given. The same event is sent for gaining and losing
  // focus, as the device asks `hasFocus` itself.
  const look = (change: { touched?: boolean; focused: boolean }) => {
    ({ touched = touched, focused } = change);
    window.dispatchEvent(new Event('focus'));
  };

  look({ focused: false });
  look({ focused: true });
  look({ focused: false });
  // Before the first touch a missing focus tells nothing, so no state is reported.
  expect(states).toEqual([]);
  look({ touched: true, focused: true });
  look({ focused: false });
  // One event brings two states here, `hidden` and then `paused`.
  hidden = true;
  document.dispatchEvent(new Event('visibilitychange'));
  hidden = false;
  focused = true;
  document.dispatchEvent(new Event('visibilitychange'));
  expect(states).toEqual(['inactive', 'hidden', 'paused', 'resumed']);
  // The same object, not an equal one: a change of state must not look like a change of settings.
  expect(device.settings).toBe(settings);
});

test("Escape and the browser's back are the system's back, until the page has no use for them", async () => {
  const device = new BrowserDevice({} as HostCalls['device'], report);
  let open = 3;
  // Compares before it counts down: with 3, 2 and 1 the step is used, with 0 it is refused, though
  // `open` still falls to -1.
  const stop = device.onBack(() => open-- > 0);
  // The device needs a touch before it can put an entry of its own into the history for back to
  // use up.
  window.dispatchEvent(new Event('pointerdown'));
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', cancelable: true }));
  expect(open).toBe(2);
  for (const left of [1, 0, -1]) {
    // Going back takes effect later, so each step is awaited before the next.
    history.back();
    await expect.poll(() => open).toBe(left);
  }
  stop();
});

test('the key that opened the window is in no entry of the history once the page has been touched', async () => {
  const before = location.href;
  // The address belongs to the test page itself and has to be put back for the tests that follow.
  onTestFinished(() => history.replaceState(null, '', before));
  history.pushState(null, '', '?key=secret');
  new BrowserDevice({} as HostCalls['device'], report);
  window.dispatchEvent(new Event('pointerdown'));
  expect([history.state, location.search]).toEqual(['spare', '']);
  history.back();
  // The entry below must have lost its key as well, not just the one on top.
  await expect.poll(() => history.state).not.toBe('spare');
  expect(location.search).toBe('');
});

test('an address that would run in this window is not opened', async () => {
  // Stands in for the new window, so that nothing really opens.
  const open = vi.spyOn(window, 'open').mockReturnValue({ location: {} } as Window);
  // Returns the address unchanged, which leaves the refusal to the device alone.
  const host: Partial<HostCalls['device']> = { addressOutside: async (url) => url };
  const device = new BrowserDevice(host as HostCalls['device'], report);
  expect(await device.openExternally('tel:+982100000000')).toBe(true);
  // Browsers skip the unseen characters in these.
  for (const url of ['javascript:a()', ' JavaScript:a()', 'java\nscript:a()', '\u0001data:text/html,a'])
    expect(await device.openExternally(url), url).toBe(false);
  // The one call is for the telephone link; the refused addresses did not even open an empty
  // window.
  expect(open).toHaveBeenCalledTimes(1);
});

test('a clipboard that the browser keeps closed is not taken for an empty one', async () => {
  const device = new BrowserDevice({} as HostCalls['device'], report);
  const read = vi.spyOn(navigator.clipboard, 'readText').mockResolvedValue('');
  // Empty text counts as nothing to paste, while a refusal has to reach the caller as an error.
  expect(await device.pasteText()).toBeUndefined();
  read.mockRejectedValue(new DOMException('Read permission denied.', 'NotAllowedError'));
  await expect(device.pasteText()).rejects.toThrow();
});

test('a view test has the real host, and answers for the phone where it wants to', async () => {
  const { platform, host, dispose } = await createBrowserTestPlatform({
    channels: { 'zelvora/platform': { appVersion: () => ({ version_code: 7 }) } },
    device: { dark: true },
    shop: true,
  });
  // Answered by the host's shop; only `appVersion` is replaced above.
  const bootstrap = await platform.http.send({ url: 'https://zelvora.example/app-api/bootstrap' });
  expect(bootstrap.status).toBe(200);
  expect(platform.device.settings.dark).toBe(true);
  expect(await platform.channels.invoke('zelvora/platform', 'appVersion')).toEqual({ version_code: 7 });
  const path = `${platform.files.directories.cache}/a`;
  await platform.files.write(path, new Uint8Array([1, 2]));
  expect(await platform.files.read(path)).toEqual(new Uint8Array([1, 2]));
  await host.device.change({ state: 'paused' });
  expect(platform.device.state).toBe('paused');
  dispose();
});

test('a share that the browser refuses fails; one that the shopper gives up is merely none', async () => {
  const device = new BrowserDevice({} as HostCalls['device'], report);
  const share = vi.fn();
  // Own properties cover those of the prototype, and deleting them afterwards brings the browser's
  // back.
  Object.assign(navigator, { canShare: () => true, share });
  onTestFinished(() => {
    for (const name of ['canShare', 'share']) Reflect.deleteProperty(navigator, name);
  });
  share.mockResolvedValueOnce(undefined);
  expect(await device.share({ text: 'رله' })).toBe(true);
  // `AbortError` is how the browser reports a closed share sheet, so it gives false; any other
  // name must not pass for that.
  share.mockRejectedValueOnce(new DOMException('', 'AbortError'));
  expect(await device.share({ text: 'رله' })).toBe(false);
  share.mockRejectedValueOnce(new DOMException('', 'NotAllowedError'));
  await expect(device.share({ text: 'رله' })).rejects.toMatchObject({ code: 'share_refused' });
});

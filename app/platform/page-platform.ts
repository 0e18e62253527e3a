import { StateError } from '../base/errors.ts';
import { BrowserChannels } from './browser-channels.ts';
import { BrowserDevice } from './browser-device.ts';
import type { PageStart } from './contract.ts';
import { MessagePortWire, receiveMessagePort } from './message-port-wire.ts';
import type { Platform } from './platform.ts';
import { createPortPlatform } from './port-platform.ts';
import { SocketWire } from './socket-wire.ts';

/** What the host writes into the page that it serves, as JSON in the script element "page-start". */
export interface PageDocument extends PageStart {
  /** Where a long preference can be read at once, by its key. */
  readonly textPath: string;
  /** The way back to the host. A phone's web view gets its port with a message instead. */
  readonly socket?: { readonly path: string; readonly token: string };
}

/** When the first screen has long been drawn. */
const quietAfterMs = 3000;

/** The platform of this page, at once: everything that start-up reads is already in the document. */
export function createPagePlatform(): Platform {
  const text = document.getElementById('page-start')?.textContent;
  if (!text) throw new StateError('This page was not served by its host');
  const start = JSON.parse(text) as PageDocument;
  const readText = (key: string) => readTextNow(start, key);
  const { platform, port, preferences } = start.socket
    ? createPortPlatform(openSocket(start.socket), start, {
        readText,
        createChannels: (host) => new BrowserChannels(host),
        createDevice: (host, report) => new BrowserDevice(host, report),
      })
    : createPortPlatform(new MessagePortWire(receiveMessagePort()), start, { readText });
  setTimeout(
    () => void preferences.fetchTexts(port.remote.preferences.read).catch(() => undefined),
    quietAfterMs,
  );
  if (start.socket) void port.closed.then(reloadWithHost);
  return platform;
}

function openSocket({ path, token }: NonNullable<PageDocument['socket']>): SocketWire {
  const address = new URL(path, location.href.replace(/^http/, 'ws'));
  return new SocketWire(new WebSocket(address, ['zelvora-host', token]));
}

/**
 * Preferences are read without waiting, and most long ones are never read. The few that start-up needs
 * are worth the one request that a page can make synchronously.
 */
function readTextNow({ textPath, socket }: PageDocument, key: string): string | undefined {
  const request = new XMLHttpRequest();
  request.open('GET', textPath + encodeURIComponent(key), false);
  if (socket) request.setRequestHeader('Authorization', `Bearer ${socket.token}`);
  request.send();
  return request.status === 200 ? request.responseText : undefined;
}

/** A restarted host knows nothing of this page: it is loaded anew as soon as the host answers again. */
async function reloadWithHost(): Promise<void> {
  for (;;) {
    await new Promise((resolve) => setTimeout(resolve, 1000));
    const answer = await fetch(location.href, { method: 'HEAD' }).catch(() => undefined);
    if (answer?.ok) location.reload();
  }
}

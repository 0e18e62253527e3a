import { StateError } from '../base/errors.ts';
import { BrowserDevice } from './browser-device.ts';
import type { PageStart } from './contract.ts';
import { MessagePortWire, receiveMessagePort } from './message-port-wire.ts';
import type { Platform } from './platform.ts';
import { createPortPlatform } from './port-platform.ts';
import { SocketWire } from './socket-wire.ts';

/** What the host writes into the page that it serves, as JSON in the script element "page-start". */
export interface PageDocument extends PageStart {
  /** The way back to the host. A phone's web view gets its port with a message instead. */
  readonly socket?: { readonly path: string; readonly token: string };
}

/** The platform of this page, at once: everything that start-up reads is already in the document. */
export function createPagePlatform(): Platform {
  const text = document.getElementById('page-start')?.textContent;
  if (!text) throw new StateError('This page was not served by its host');
  const start = JSON.parse(text) as PageDocument;
  if (!start.socket) return createPortPlatform(new MessagePortWire(receiveMessagePort()), start).platform;

  const { path, token } = start.socket;
  const socket = new WebSocket(new URL(path, location.href.replace(/^http/, 'ws')), ['zelvora-host', token]);
  const { platform, port } = createPortPlatform(
    new SocketWire(socket),
    start,
    (host) => new BrowserDevice(host, start.device),
  );
  void port.closed.then(reloadWithHost);
  return platform;
}

/** A restarted host knows nothing of this page: it is loaded anew as soon as the host answers again. */
async function reloadWithHost(): Promise<void> {
  for (;;) {
    await new Promise((resolve) => setTimeout(resolve, 1000));
    const answer = await fetch(location.href, { method: 'HEAD' }).catch(() => undefined);
    if (answer?.ok) location.reload();
  }
}

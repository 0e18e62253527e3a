import { StateError } from '../base/errors.ts';
import { BrowserChannels } from './browser-channels.ts';
import { BrowserDevice } from './browser-device.ts';
import type { PageStart } from './contract.ts';
import { MessagePortWire, receiveMessagePort } from './message-port-wire.ts';
import type { Platform } from './platform.ts';
import { PortChannels } from './port-channels.ts';
import { createPortPlatform } from './port-platform.ts';
import type { HostAcquaintance } from './return-to-host.ts';
import { SocketWire, takenOver } from './socket-wire.ts';

/** What the host writes into the page that it serves, as JSON in the script element "page-start". */
export interface PageDocument extends PageStart {
  /** Where a long preference can be read at once, by its key; needed where `preferences` leaves any out. */
  readonly textPath?: string;
  /** The websocket to the host. A phone's web view gets its port with a message instead. */
  readonly socket?: {
    readonly path: string;
    /** The same for a page that works beside the one that the shopper sees. */
    readonly sidePath: string;
    /** The same for a worker, which gets the files and nothing else. */
    readonly filesPath: string;
    readonly token: string;
    /** Where a window goes when a newer one has taken over. */
    readonly movedPath: string;
    readonly acquaintance: HostAcquaintance;
  };
}

/**
 * Gives the platform of this page without waiting: what start-up reads is already in the document. Of several windows
 * the newest takes over; a background page works beside it.
 */
export function createPagePlatform({ background = false } = {}): Platform {
  const text = document.getElementById('page-start')?.textContent;
  if (!text) throw new StateError('This page was not served by its host');
  const start = JSON.parse(text) as PageDocument;
  const readText = (key: string) => readTextNow(start, key);
  const { platform, port, preferences } = start.socket
    ? createPortPlatform(openSocket(start.socket, background), start, {
        readText,
        filesDoor: {
          address: socketAddress(start.socket.filesPath),
          token: start.socket.token,
          directories: start.directories,
        },
        createChannels: (host) => new BrowserChannels(host, start.answers),
        createDevice: (host, report) => new BrowserDevice(host, report),
        loadWebView: async () => (await import('./browser-web-view.ts')).BrowserWebView,
      })
    : createPortPlatform(new MessagePortWire(receiveMessagePort()), start, {
        readText,
        createChannels: (host) => new PortChannels(host, start.answers),
      });
  const { closed } = port;
  const settle = () =>
    void import('./settle-page.ts')
      .then(({ settlePage }) => settlePage(start, { closed, preferences }))
      .catch(() => undefined); // the host is gone already
  return { ...platform, settle };
}

function openSocket(
  { path, sidePath, token, movedPath }: NonNullable<PageDocument['socket']>,
  background: boolean,
): SocketWire {
  const socket = new WebSocket(socketAddress(background ? sidePath : path), ['zelvora-host', token]);
  socket.addEventListener('close', (event) => {
    if (event.code !== takenOver) return;
    event.stopImmediatePropagation(); // a host that is gone would be the wrong news
    location.replace(movedPath);
  });
  return new SocketWire(socket);
}

function socketAddress(path: string): string {
  return new URL(path, location.href.replace(/^http/, 'ws')).href;
}

/**
 * Preferences are read without waiting, and most long ones are never read. The few that start-up needs
 * are worth the one request that a page can make synchronously.
 */
function readTextNow({ textPath = '', socket }: PageDocument, key: string): string | undefined {
  const request = new XMLHttpRequest();
  request.open('GET', textPath + encodeURIComponent(key), false);
  if (socket) request.setRequestHeader('Authorization', `Bearer ${socket.token}`);
  request.send();
  return request.status === 200 ? request.responseText : undefined;
}

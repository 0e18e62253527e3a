/*
 * Assembles the page's platform on top of one `Port`. Each part gets its own share of the host's
 * calls, and the parts that the host calls back contribute their `calls` to what the port serves.
 * Serving begins only after these parts exist, and until then no answer from the host can be
 * heard. What the page must know at once, such as preferences and directories, comes out of
 * `start`.
 */
import {
  type DeviceReport,
  type HostCalls,
  hostCallNames,
  type PageCalls,
  type PageStart,
  pageCallNames,
} from './contract.ts';
import type { FilesDoor, Platform } from './platform.ts';
import { Port } from './port.ts';
import { PortChannels } from './port-channels.ts';
import { PortDatabases } from './port-databases.ts';
import { PortDevice } from './port-device.ts';
import { PortHttp } from './port-http.ts';
import { PortLoopbackServers } from './port-loopback.ts';
import { PortSockets } from './port-sockets.ts';
import { type LongTexts, PortFiles, PortPreferences, PortSecureStore } from './port-stores.ts';
import { PortWebViews, type WebViewClass } from './port-web-views.ts';
import type { Wire } from './wire.ts';

export interface PortPlatformOptions {
  readonly createChannels?: (host: HostCalls['channels']) => PortChannels;
  readonly createDevice?: (host: HostCalls['device'], report: DeviceReport) => PortDevice;
  /** How pages of others are drawn; without it, the phone draws them. */
  readonly loadWebView?: () => Promise<WebViewClass>;
  readonly filesDoor?: FilesDoor;
  /** Needed where the start leaves long texts out. */
  readonly readText?: LongTexts['readNow'];
}

/** The platform of a page whose host answers at the other end of `wire`. */
export function createPortPlatform(
  wire: Wire,
  start: PageStart,
  options: PortPlatformOptions = {},
): { platform: Platform; port: Port<HostCalls>; preferences: PortPreferences } {
  const port = new Port<HostCalls>(wire, hostCallNames);
  const host = port.remote;
  const channels = options.createChannels?.(host.channels) ?? new PortChannels(host.channels);
  const http = new PortHttp(host.http);
  const device =
    options.createDevice?.(host.device, start.device) ?? new PortDevice(host.device, start.device);
  // Without a reader, `getString` gives undefined for a long text until `loadString` or
  // `fetchTexts` has brought it.
  const { readText = () => undefined } = options;
  const preferences = new PortPreferences(host.preferences, start.preferences, {
    readNow: readText,
    read: host.preferences.read,
  });
  // The import runs when this function is called, not here, so a page that opens no web view does
  // not load that module.
  const { loadWebView = async () => (await import('./phone-web-view.ts')).PhoneWebView } = options;
  const webViews = new PortWebViews(host.webViews, loadWebView);
  const sockets = new PortSockets(host.sockets);
  // Shares `sockets` so that upgraded requests and outgoing connections count their numbers
  // together.
  const loopback = new PortLoopbackServers(host.loopback, sockets);
  const answers: PageCalls = {
    channels: channels.calls,
    http: http.calls,
    loopback: loopback.calls,
    device: device.calls,
    webViews: webViews.calls,
  };
  // From here on the host's calls can reach the parts, limited to the names in `pageCallNames`.
  port.serve(answers, pageCallNames);
  const platform: Platform = {
    awaitedNotice: start.awaitedNotice,
    channels,
    http,
    sockets,
    loopback,
    files: new PortFiles(host.files, start.directories, options.filesDoor),
    preferences,
    secureStore: new PortSecureStore(host.secureStore),
    databases: new PortDatabases(host.databases),
    device,
    webViews,
  };
  // `preferences` is also returned under its own class, which gives the caller `fetchTexts`.
  return { platform, port, preferences };
}

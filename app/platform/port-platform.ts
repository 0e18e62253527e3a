import { type HostCalls, hostCallNames, type PageCalls, type PageStart, pageCallNames } from './contract.ts';
import type { Platform } from './platform.ts';
import { Port } from './port.ts';
import { PortChannels } from './port-channels.ts';
import { PortDatabases } from './port-databases.ts';
import { PortDevice } from './port-device.ts';
import { PortHttp } from './port-http.ts';
import { PortSockets } from './port-sockets.ts';
import { PortFiles, PortPreferences, PortSecureStore } from './port-stores.ts';
import type { Wire } from './wire.ts';

/** The platform of a page whose host answers at the other end of `wire`. */
export function createPortPlatform(
  wire: Wire,
  start: PageStart,
  createDevice = (host: HostCalls['device'], start: PageStart) => new PortDevice(host, start.device),
): { platform: Platform; port: Port<HostCalls> } {
  const port = new Port<HostCalls>(wire, hostCallNames);
  const host = port.remote;
  const channels = new PortChannels(host.channels);
  const http = new PortHttp(host.http);
  const device = createDevice(host.device, start);
  const answers: PageCalls = { channels: channels.calls, http: http.calls, device: device.calls };
  port.serve(answers, pageCallNames);
  const platform: Platform = {
    channels,
    http,
    sockets: new PortSockets(host.sockets),
    files: new PortFiles(host.files, start.directories),
    preferences: new PortPreferences(host.preferences, start.preferences),
    secureStore: new PortSecureStore(host.secureStore),
    databases: new PortDatabases(host.databases),
    device,
  };
  return { platform, port };
}

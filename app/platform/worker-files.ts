import { type HostCalls, hostCallNames } from './contract.ts';
import type { Files, FilesDoor } from './platform.ts';
import { Port } from './port.ts';
import { PortFiles } from './port-stores.ts';
import { SocketWire } from './socket-wire.ts';

/** Gives a worker direct access to the phone's files, past the page's own thread. */
export function openWorkerFiles({ address, token, directories }: FilesDoor): Files {
  const wire = new SocketWire(new WebSocket(address, ['zelvora-host', token]));
  const port = new Port<Pick<HostCalls, 'files'>>(wire, { files: hostCallNames.files });
  port.serve({}, {});
  return new PortFiles(port.remote.files, directories);
}

/** The native host in a thread of its own, as it stands beside the page on a phone. */
import { isMainThread, parentPort, workerData } from 'node:worker_threads';
import type { Frame, Wire } from '../../app/platform/wire.ts';
import { Host, type HostOptions } from '../../host/host.ts';

interface ThreadEnd {
  postMessage(frame: Frame): void;
  on(event: 'message', listener: (frame: Frame) => void): unknown;
}

/** One end of a channel between threads. */
export function threadWire(port: ThreadEnd): Wire {
  return {
    listen: ({ frame }) => void port.on('message', (message: Frame) => frame(message)),
    send: (frame) => port.postMessage(frame),
    close: () => undefined,
  };
}

if (!isMainThread && parentPort) {
  const host = new Host(workerData as HostOptions);
  host.connect(threadWire(parentPort));
  parentPort.postMessage(host.pageStart());
}

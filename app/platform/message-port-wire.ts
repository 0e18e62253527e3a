import type { Frame, Wire, WireListener } from './wire.ts';

/** The wire of a phone's web view: the message port that the native side hands to the page. */
export class MessagePortWire implements Wire {
  private readonly _port: Promise<MessagePort>;

  constructor(port: MessagePort | Promise<MessagePort>) {
    this._port = Promise.resolve(port);
  }

  listen(listener: WireListener): void {
    void this._port.then((port) => {
      port.addEventListener('message', ({ data }: MessageEvent<string | ArrayBuffer>) => {
        listener.frame(typeof data === 'string' ? data : new Uint8Array(data));
      });
      port.addEventListener('close', () => listener.closed());
      port.start();
    });
  }

  send(frame: Frame): void {
    void this._port.then((port) => {
      if (typeof frame === 'string') {
        port.postMessage(frame);
        return;
      }
      // The web view takes whole buffers only; a frame with bytes fills its own.
      const buffer = frame.buffer as ArrayBuffer;
      port.postMessage(buffer, [buffer]);
    });
  }

  close(): void {
    void this._port.then((port) => port.close());
  }
}

/** The port that comes with the native side's first message to this window. */
export function receiveMessagePort(): Promise<MessagePort> {
  return new Promise((resolve) => {
    const take = ({ data, ports: [port] }: MessageEvent) => {
      if (data !== 'zelvora-host' || !port) return;
      window.removeEventListener('message', take);
      resolve(port);
    };
    window.addEventListener('message', take);
  });
}

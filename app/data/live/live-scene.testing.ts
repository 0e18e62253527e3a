/*
 * Plays the shop's side of a websocket, so that a test decides what arrives and when. `LiveScene`
 * hands itself to its `AuthScene` as the platform's sockets; each connection asked for becomes a
 * `ScriptedSocket`, and what the listener hears is kept as short strings. Spoken frames wait in a
 * queue until `messages` is read, so a test must let pending work run before it takes what was
 * heard.
 */
import { ConnectionError } from '../../base/errors.ts';
import type { JsonObject } from '../../base/json.ts';
import { CatalogChange } from '../../domain/catalog-change.ts';
import { AuthScene } from '../../features/sign-in/auth-scene.testing.ts';
import type { HostSocket, Platform, Preferences, SocketRequest, Sockets } from '../../platform/platform.ts';
import { PortPreferences } from '../../platform/port-stores.ts';
import type { ShopperListener } from './shopper-events.ts';

/** Preferences that keep what is written, for as long as the test holds them. */
export function testPreferences(
  stored: Readonly<Record<string, string | number | boolean>> = {},
): Preferences {
  const host = { set: async () => undefined, remove: async () => undefined };
  return new PortPreferences(host, Object.entries(stored));
}

/** The shop's end of one websocket. */
export class ScriptedSocket implements HostSocket {
  readonly protocol: string;
  readonly request: SocketRequest;
  readonly sent: JsonObject[] = [];
  closeCode: number | undefined;
  closed = false;
  /**
   * Frames not read yet, oldest first. An `Error` among them stands for a break, which so comes
   * after the frames said before it.
   */
  private readonly _frames: (string | Uint8Array | Error)[] = [];
  private _wake: () => void = () => undefined;

  constructor(request: SocketRequest, protocol = request.protocols?.[0] ?? '') {
    this.request = request;
    this.protocol = protocol;
  }

  get cursor(): string | undefined {
    return this.request.headers?.['Last-Event-ID'];
  }

  /** What the shop says; still heard when it was on its way as the application hung up. */
  say(...frames: (JsonObject | string | Uint8Array)[]): void {
    for (const frame of frames) {
      const isRaw = typeof frame === 'string' || frame instanceof Uint8Array;
      this._frames.push(isRaw ? frame : JSON.stringify(frame));
    }
    this._wake();
  }

  break(): void {
    this._frames.push(new ConnectionError('Connection lost'));
    this._wake();
  }

  send(message: string | Uint8Array): void {
    this.sent.push(JSON.parse(String(message)));
  }

  close(): void {
    // Only marks the socket. The queue is left alone, so a reader that goes on still gets frames
    // after the close, and has to ignore them itself.
    this.closed = true;
  }

  abort(): void {
    this.closed = true;
  }

  readonly messages = this._listen();

  private async *_listen(): AsyncGenerator<string | Uint8Array> {
    for (;;) {
      const frame = this._frames.shift();
      if (frame instanceof Error) throw frame;
      if (frame !== undefined) yield frame;
      else {
        // Nothing is awaited between the empty `shift` and the new `_wake`, so no frame can slip
        // in unnoticed. The loop looks at the queue again after waking, which makes one wake
        // enough for several frames.
        await new Promise<void>((resolve) => {
          this._wake = resolve;
        });
      }
    }
  }
}

/** A session and the shop's websocket, both as the test wants them, and everything that the application hears. */
export class LiveScene implements Sockets {
  readonly auth = new AuthScene({ platform: { sockets: this } as unknown as Platform });
  readonly sockets: ScriptedSocket[] = [];
  readonly heard: string[] = [];
  /** Refuses the connection, or speaks another protocol. */
  welcome: 'accept' | 'refuse' | 'misunderstand' = 'accept';
  readonly listener: ShopperListener = {
    onCatalogChange: (change) => this.heard.push(describeChange(change)),
    onViewerCounts: ({ total }) => this.heard.push(`${total} viewers`),
    onEvent: (event) => {
      const isCatalog = event.about === 'catalog';
      this.heard.push(isCatalog ? describeChange(CatalogChange.event(event.name, event.data)) : event.name);
    },
    onConnection: (connected) => this.heard.push(connected ? 'connected' : 'lost'),
  };

  async connect(request: SocketRequest): Promise<HostSocket> {
    // `undefined` lets the default parameter apply: the socket then speaks the first protocol that
    // was requested.
    const socket = new ScriptedSocket(request, this.welcome === 'misunderstand' ? 'other' : undefined);
    // Kept before the refusal, so that refused attempts can be counted too.
    this.sockets.push(socket);
    if (this.welcome === 'refuse') throw new ConnectionError('Refused');
    return socket;
  }

  /** The newest connection. */
  get socket(): ScriptedSocket {
    const socket = this.sockets.at(-1);
    if (!socket) throw new Error('Nobody has connected');
    return socket;
  }

  takeHeard(): string[] {
    return this.heard.splice(0);
  }
}

export function describeChange(change: CatalogChange): string {
  if (change === CatalogChange.full) return 'everything';
  // Ids 1 and 2 give `products 1,2`; a change without ids gives `products all`.
  return `products ${[...(change.productIds ?? ['all'])].join()}`;
}

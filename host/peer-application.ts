import { createHmac, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { WebSocket, WebSocketServer } from 'ws';
import type { JsonObject } from '../app/base/json.ts';
import { pairingWords } from '../app/features/pairing/pairing-proof.ts';

const address = '127.0.0.1';
const path = '/zelvora/product';
/** The key is forgotten when nobody has come by then. */
const patienceMs = 300_000;

/** Another application on the same phone, which pairs with ours as `docs/pairing.md` says. */
export class PeerApplication {
  /** What the person with the phone types into our application. */
  readonly key: string;
  /** What our application has sent by itself, the newest last. */
  readonly events: JsonObject[] = [];
  /** Ends when both have shown that they know the key, and fails when the connection ends before that. */
  readonly ready: Promise<void>;
  /** What a listener on the line would have heard of the key. */
  lastProof = '';
  private readonly _settleReady: { resolve: () => void; reject: (error: Error) => void };
  private readonly _answers = new Map<number, (status: string) => void>();
  private _server: WebSocketServer | undefined;
  private _socket: WebSocket | undefined;
  private _nonces: readonly [application: string, own: string] = ['', ''];
  private _requests = 0;

  constructor(key = randomBytes(16).toString('hex')) {
    this.key = key;
    const { promise, ...settle } = Promise.withResolvers<void>();
    this.ready = promise;
    this._settleReady = settle;
    promise.catch(() => undefined); // whoever waits for it hears of a failure
  }

  /** Goes to the port that our application shows. */
  async join(port: number): Promise<void> {
    const socket = new WebSocket(`ws://${address}:${port}${path}`, { perMessageDeflate: false });
    this._talk(socket);
    await once(socket, 'open');
  }

  /** Lets our application come once; gives the port that the person types. */
  async listen(): Promise<number> {
    const server = new WebSocketServer({ host: address, port: 0, path });
    this._server = server;
    server.on('connection', (socket) => {
      this._talk(socket);
      server.close();
    });
    setTimeout(() => server.close(), patienceMs).unref();
    await once(server, 'listening');
    return (server.address() as AddressInfo).port;
  }

  /** Asks for something, such as `{ op: 'ping' }`, and gives the word of the answer. */
  ask(request: JsonObject): Promise<string> {
    if (this._socket?.readyState !== WebSocket.OPEN) return Promise.resolve('closed');
    const id = ++this._requests;
    return new Promise((resolve) => {
      this._answers.set(id, resolve);
      this.send({ id, ...request });
    });
  }

  send(message: JsonObject): void {
    this._socket?.send(JSON.stringify(message));
  }

  close(): void {
    this._socket?.terminate();
    this._server?.close();
  }

  private _talk(socket: WebSocket): void {
    this._socket = socket;
    socket.on('message', (data) => this._hear(JSON.parse(String(data)) as JsonObject));
    socket.on('error', () => undefined); // the close that follows says enough
    socket.on('close', () => {
      this._settleReady.reject(new Error('The application has ended the connection'));
      for (const answer of this._answers.values()) answer('closed');
      this._answers.clear();
    });
  }

  private _hear(message: JsonObject): void {
    const { event, id, status, nonce, proof } = message;
    if (typeof id === 'number') {
      this._answers.get(id)?.(String(status));
      this._answers.delete(id);
    } else if (event === 'challenge') {
      const own = randomBytes(24).toString('base64url');
      this._nonces = [String(nonce), own];
      const answer = { nonce: own, proof: this._proof(pairingWords.peer) };
      this.lastProof = JSON.stringify(answer);
      this.send(answer);
    } else if (event === 'ready') {
      if (proof === this._proof(pairingWords.application)) this._settleReady.resolve();
      else this.close(); // whoever that is does not know the key
    } else this.events.push(message);
  }

  private _proof(role: string): string {
    const message = [pairingWords.label, role, ...this._nonces].join('\n');
    return createHmac('sha256', this.key).update(message).digest('hex');
  }
}

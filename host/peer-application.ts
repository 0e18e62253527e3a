import { createHmac, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import type { IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { WebSocket, WebSocketServer } from 'ws';
import { type JsonObject, parseObject } from '../app/base/json.ts';
import { pairingWords } from '../app/features/pairing/pairing-proof.ts';

const address = '127.0.0.1';
const path = '/zelvora/product';
/** The key is forgotten when nobody has shown that he knows it by then. */
const patienceMs = 300_000;
/** Within which whoever has come must have done so. */
const handshakeMs = 8000;
const longestMessage = 4096;

/** Another application on the same phone, which pairs with ours as `docs/pairing.md` says. */
export class PeerApplication {
  /** What the person with the phone types into our application. */
  readonly key: string;
  /** What our application has sent by itself, the newest last. */
  readonly events: JsonObject[] = [];
  /** Ends when both have shown that they know the key, and fails when that can't happen any more. */
  readonly ready: Promise<void>;
  /** What a listener on the line would have heard of the key. */
  lastProof = '';
  private readonly _settleReady: { resolve: () => void; reject: (error: Error) => void };
  private readonly _answers = new Map<number, (status: string) => void>();
  private _server: WebSocketServer | undefined;
  /** The way to our application, once that has shown that it knows the key. */
  private _socket: WebSocket | undefined;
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
    const socket = new WebSocket(`ws://${address}:${port}${path}`, {
      perMessageDeflate: false,
      maxPayload: longestMessage,
    });
    socket.on('close', () => this._fail('The application has ended the connection'));
    this._talk(socket);
    await once(socket, 'open');
  }

  /** Lets our application come; gives the port that the person types. Strangers who come there change nothing. */
  async listen(): Promise<number> {
    const server = new WebSocketServer({
      host: address,
      port: 0,
      path,
      maxPayload: longestMessage,
      // Only web pages name their origin.
      verifyClient: ({ req }: { req: IncomingMessage }) => req.headers.origin === undefined,
    });
    this._server = server;
    server.on('connection', (socket) => this._talk(socket));
    const patience = setTimeout(() => this.close(), patienceMs).unref();
    server.on('close', () => clearTimeout(patience));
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
    this._endServer();
    this._fail('Nobody has come who knows the key');
  }

  /** Whoever is at the other end may be anybody, until he has shown that he knows the key. */
  private _talk(socket: WebSocket): void {
    const own = randomBytes(24).toString('base64url');
    let nonce: unknown;
    const limit = setTimeout(() => socket.terminate(), handshakeMs);
    socket.on('error', () => undefined); // the close that follows says enough
    socket.on('close', () => {
      clearTimeout(limit);
      if (socket !== this._socket) return;
      for (const answer of this._answers.values()) answer('closed');
      this._answers.clear();
    });
    socket.on('message', (data) => {
      const message = parseObject(String(data));
      const proof = (role: string) => this._proof(role, String(nonce), own);
      if (socket === this._socket) this._hear(message);
      else if (message.event === 'challenge' && nonce === undefined) {
        nonce = message.nonce;
        this.lastProof = JSON.stringify({ nonce: own, proof: proof(pairingWords.peer) });
        socket.send(this.lastProof);
      } else if (!this._socket && nonce !== undefined && message.proof === proof(pairingWords.application)) {
        clearTimeout(limit);
        this._socket = socket;
        this._endServer();
        this._settleReady.resolve();
      } else socket.terminate();
    });
  }

  private _hear(message: JsonObject): void {
    const { id, status } = message;
    if (typeof id === 'number') {
      this._answers.get(id)?.(String(status));
      this._answers.delete(id);
    } else this.events.push(message);
  }

  private _endServer(): void {
    for (const socket of this._server?.clients ?? []) if (socket !== this._socket) socket.terminate();
    this._server?.close();
  }

  private _fail(reason: string): void {
    this._settleReady.reject(new Error(reason));
  }

  private _proof(role: string, nonce: string, own: string): string {
    const message = [pairingWords.label, role, nonce, own].join('\n');
    return createHmac('sha256', this.key).update(message).digest('hex');
  }
}

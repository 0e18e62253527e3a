import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Server, type Socket } from 'node:net';
import { pipeline } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';

export interface LineWeather {
  /** Milliseconds that everything needs on its way to the shop. */
  readonly latency: number;
  /** What all answers together get through. */
  readonly bytesPerSecond: number;
  /** Every so many requests one dies with its connection, before the shop hears of it. */
  readonly losesEvery: number;
}

export const goodLine: LineWeather = { latency: 0, bytesPerSecond: Infinity, losesEvery: Infinity };
export const weakLine: LineWeather = { latency: 400, bytesPerSecond: 50_000, losesEvery: 10 };

/** What one address has cost, as it was on the wire: heads included, compressed or not. */
export interface Traffic {
  requests: number;
  sent: number;
  received: number;
}

/** Stands between a started application and its shop, counts what passes, and can be as bad as a phone's line. */
export class MeasuredLine implements AsyncDisposable {
  weather = goodLine;
  /**
   * By request, such as `GET /app-api/products?page=2`. The messages of a websocket are requests of their own, all
   * under one name: `message /wordpress-ws`.
   */
  readonly traffic = new Map<string, Traffic>();
  private readonly _server: Server;
  private readonly _sockets = new Set<Socket>();
  private readonly _talks = new Set<Talk>();
  private _asked = 0;
  /** When everything that was sent so far has arrived. */
  private _freeAt = 0;

  private constructor(shop: number) {
    this._server = createServer({ noDelay: true }, (phone) => this._join(phone, shop));
  }

  static async open(shop: number): Promise<MeasuredLine> {
    const line = new MeasuredLine(shop);
    await once(line._server.listen(0, '127.0.0.1'), 'listening');
    return line;
  }

  /** Where the phone finds the shop. */
  get port(): number {
    return (this._server.address() as AddressInfo).port;
  }

  get requests(): number {
    return this._sum(({ requests }) => requests);
  }

  /** In both directions. */
  get bytes(): number {
    return this._sum(({ sent, received }) => sent + received);
  }

  /** Ends when every request has its answer and nothing more has come for a moment. */
  async rest(quietMs = 60): Promise<void> {
    for (let before = -1; before !== this.bytes || [...this._talks].some((talk) => !talk.isAnswered); ) {
      before = this.bytes;
      await sleep(quietMs);
    }
  }

  /** Counts from zero again, also what is still under way. */
  restart(): void {
    this.traffic.clear();
  }

  async [Symbol.asyncDispose](): Promise<void> {
    const closed = once(this._server, 'close');
    this._server.close();
    for (const socket of this._sockets) socket.destroy();
    await closed;
  }

  private _sum(part: (traffic: Traffic) => number): number {
    return [...this.traffic.values()].reduce((sum, traffic) => sum + part(traffic), 0);
  }

  private _of(name: string): Traffic {
    const traffic = this.traffic.get(name) ?? { requests: 0, sent: 0, received: 0 };
    this.traffic.set(name, traffic);
    return traffic;
  }

  private _join(phone: Socket, port: number): void {
    const shop = connect({ port, host: '127.0.0.1', noDelay: true });
    for (const socket of [phone, shop]) {
      this._sockets.add(socket);
      socket.on('error', () => socket.destroy());
      socket.on('close', () => this._sockets.delete(socket));
    }
    const talk = new Talk();
    this._talks.add(talk);
    phone.on('data', (chunk: Buffer) => {
      const asked = talk.read(chunk);
      const traffic = this._of(talk.name);
      traffic.requests += asked;
      traffic.sent += chunk.length;
      for (let left = asked; left > 0; left--)
        if (++this._asked % this.weather.losesEvery === 0) phone.destroy();
      if (phone.destroyed) return;
      if (this.weather.latency === 0) shop.write(chunk);
      else setTimeout(() => shop.write(chunk), this.weather.latency);
    });
    phone.on('close', () => {
      this._talks.delete(talk);
      shop.destroy();
    });
    pipeline(
      shop,
      (answers: AsyncIterable<Buffer>) => this._deliver(answers, talk),
      phone,
      () => phone.destroy(),
    );
  }

  /** In pieces, so that several answers get through side by side. */
  private async *_deliver(answers: AsyncIterable<Buffer>, talk: Talk): AsyncGenerator<Buffer> {
    for await (const answer of answers) {
      talk.isAnswered = true;
      const { bytesPerSecond } = this.weather;
      const step = bytesPerSecond === Infinity ? answer.length : 2048;
      for (let at = 0; at < answer.length; at += step) {
        const piece = answer.subarray(at, at + step);
        const now = performance.now();
        this._freeAt = Math.max(this._freeAt, now) + (piece.length / bytesPerSecond) * 1000;
        if (this._freeAt > now) await sleep(this._freeAt - now);
        this._of(talk.name).received += piece.length;
        yield piece;
      }
    }
  }
}

/** Tells the requests on one connection apart, which follow one another: of HTTP, then perhaps of a websocket. */
class Talk {
  name = 'nothing asked';
  isAnswered = true;
  private _socket = false;
  /** Bytes of the present frame that are still to come. */
  private _rest = 0;

  /** How many requests begin in what the phone sends. */
  read(chunk: Buffer): number {
    if (this._socket) return this._readFrames(chunk);
    if (!this.isAnswered) return 0; // the body goes on
    this.isAnswered = false;
    const head = chunk.toString('latin1');
    const [, method = '', address = ''] = /^(\S+) (\S+)/.exec(head) ?? [];
    this._socket = /\r\nupgrade: *websocket/i.test(head);
    this.name = `${method} ${address}`;
    return 1;
  }

  private _readFrames(chunk: Buffer): number {
    this.name = this.name.replace(/^GET/, 'message');
    let messages = 0;
    for (let at = 0; at < chunk.length; ) {
      if (this._rest === 0) {
        const short = (chunk[at + 1] ?? 0) & 127;
        const [head, length] =
          short === 126
            ? [4, chunk.readUInt16BE(at + 2)]
            : short === 127
              ? [10, Number(chunk.readBigUInt64BE(at + 2))]
              : [2, short];
        this._rest = head + 4 + length; // with the mask of whatever a client sends
        const kind = (chunk[at] ?? 0) & 15;
        if (kind === 1 || kind === 2) messages++; // no ping, no farewell
      }
      const step = Math.min(this._rest, chunk.length - at);
      this._rest -= step;
      at += step;
    }
    return messages;
  }
}

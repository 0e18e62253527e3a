import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { buffer } from 'node:stream/consumers';
import type { ShopGate } from './shop-gate.ts';

/** The shop's gate on a loopback port, for one host in a process of its own. */
export class ShopPort {
  private readonly _gate: ShopGate;
  private readonly _server: Server;
  private readonly _sockets = new Set<Socket>();
  private readonly _running = new Set<Promise<void>>();
  private _answered = 0;

  constructor(gate: ShopGate) {
    this._gate = gate;
    this._server = createServer((request, response) => {
      const run = this._answer(request, response).catch(() => undefined); // cut off in the middle of the question
      this._running.add(run);
      void run.then(() => this._running.delete(run));
    });
    // A connection that the server ends while a request sets out would be a fault that no seed repeats.
    this._server.keepAliveTimeout = 0;
    this._server.on('connection', (socket) => {
      this._sockets.add(socket);
      socket.on('close', () => this._sockets.delete(socket));
    });
  }

  /** How many requests have had their effect. */
  get answered(): number {
    return this._answered;
  }

  async listen(): Promise<number> {
    if (!this._server.listening) {
      await new Promise<void>((resolve) => this._server.listen(0, '127.0.0.1', resolve));
    }
    return (this._server.address() as AddressInfo).port;
  }

  /** Ends when everything that a killed host had sent has arrived and has had its effect. */
  async hostGone(): Promise<void> {
    while (this._sockets.size > 0 || this._running.size > 0) {
      await Promise.all(this._running);
      await new Promise((resolve) => setImmediate(resolve));
    }
  }

  close(): void {
    this._server.close();
    this._server.closeAllConnections();
  }

  private async _answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const body = await buffer(request);
    const answer = await this._gate.ask({
      method: request.method ?? 'GET',
      url: `https://${request.headers.host}${request.url}`,
      headers: request.headers as Record<string, string>,
      ...(body.length > 0 && { body }),
    });
    this._answered++;
    response.writeHead(answer.status, answer.headers.flat()).end(answer.body);
  }
}

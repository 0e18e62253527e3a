import { Agent, type ClientRequestArgs, request } from 'node:http';
import { connect, type Socket } from 'node:net';
import type { Duplex } from 'node:stream';
import { connect as connectTls } from 'node:tls';
import { ConnectionError } from '../app/base/errors.ts';
import { Uri } from '../app/base/uri.ts';
import { HostError } from '../app/platform/platform.ts';

/**
 * Host names that lead to a port of this machine, where their servers speak without TLS. One of them may stand for
 * a server whose certificate nobody trusts.
 */
export type NameTable = Readonly<Record<string, number | 'untrusted'>>;

/** The server could not prove whose it is. */
export class UntrustedServer extends ConnectionError {}

export interface Target {
  readonly uri: Uri;
  /** What the "Host" header says. */
  readonly authority: string;
  readonly host: string;
  readonly port: number;
  /** Path and query, as they go on the wire. */
  readonly path: string;
}

/** All outgoing connections of the application: host names, proxy, TLS, and the loss of reception. */
export class Network {
  private readonly _names: ReadonlyMap<string, number | 'untrusted'>;
  private readonly _outside: boolean;
  private readonly _open = new Set<Duplex>();
  private _proxy: { host: string; port: number } | undefined;
  private _online = true;
  private _lostAnswers: string[] = [];
  private _agent = this._createAgent();

  /** Without `outside` only the names of the table can be reached. */
  constructor(names: NameTable, outside: boolean) {
    this._names = new Map(Object.entries(names));
    this._outside = outside;
  }

  /** Keeps connections for the next request. */
  get agent(): Agent {
    return this._agent;
  }

  /** False breaks every connection and refuses new ones, as when the phone loses its network. */
  set online(online: boolean) {
    this._online = online;
    if (!online) for (const socket of this._open) socket.destroy();
  }

  get online(): boolean {
    return this._online;
  }

  setProxy(proxy: string | null): void {
    const [, host, port] = /^([A-Za-z0-9.-]{1,253}):([0-9]{1,5})$/.exec(proxy ?? '') ?? [];
    if (proxy !== null && (!host || Number(port) < 1 || Number(port) > 65535)) {
      throw new HostError('refused', 'A proxy is written as host:port');
    }
    this._proxy = host ? { host, port: Number(port) } : undefined;
    // Kept connections still go the old way; requests under way may end there.
    const { _agent: old } = this;
    this._agent = this._createAgent();
    for (const sockets of Object.values(old.freeSockets))
      for (const socket of sockets ?? []) socket.destroy();
  }

  /** The shop will do what the next request to such an address asks, but its answer never arrives. */
  loseNextAnswer(partOfUrl = ''): void {
    this._lostAnswers.push(partOfUrl);
  }

  /** Whether the answer to this address is one of those to be lost; each is asked for once. */
  losesAnswer(url: string): boolean {
    const at = this._lostAnswers.findIndex((part) => url.includes(part));
    if (at >= 0) this._lostAnswers.splice(at, 1);
    return at >= 0;
  }

  close(): void {
    this._agent.destroy();
    this.online = false;
  }

  /** Opens the way for a request: straight or through the proxy, with TLS except behind the name table. */
  async connect({ host, port, plain }: { host: string; port: number; plain?: boolean }): Promise<Duplex> {
    if (plain) return dial(host, port); // within the phone, where nothing of the network matters
    const local = this._names.get(host);
    const known = local !== undefined;
    const unreachable = new ConnectionError(`${host} cannot be reached`);
    if (!this._online || !(known || this._outside)) throw unreachable;
    if (local === 'untrusted') throw new UntrustedServer(`${host} has no valid certificate`);
    const [address, number] = local === undefined ? [host, port] : ['127.0.0.1', local];
    let socket = await (this._proxy ? tunnel(this._proxy, address, number) : dial(address, number));
    if (!known) {
      const secure = connectTls({ socket, servername: host, ALPNProtocols: ['http/1.1'] });
      await established(secure, 'secureConnect').catch((error: Error) => {
        throw secure.authorizationError ? new UntrustedServer(error.message) : error;
      });
      socket = secure;
    }
    if (!this._online) {
      socket.destroy();
      throw unreachable; // the reception was lost on the way
    }
    this._open.add(socket);
    socket.once('close', () => this._open.delete(socket));
    return socket;
  }

  private _createAgent(): Agent {
    const agent = new Agent({ keepAlive: true });
    agent.createConnection = (options: ClientRequestArgs, created) => {
      this.connect({ host: String(options.host), port: Number(options.port) }).then(
        (socket) => created?.(null, socket),
        (error) => created?.(error, undefined as never),
      );
      return undefined;
    };
    return agent;
  }
}

/** Reads an address as it is written, so that nothing of it is tidied on the way. */
export function readTarget(url: string, scheme: 'https' | 'wss' | 'ws'): Target {
  const uri = Uri.parse(url);
  if (!uri || uri.scheme !== scheme || !uri.host || uri.userInfo !== undefined) {
    throw new ConnectionError(`Not an address for ${scheme}`, { url });
  }
  const port = uri.writtenPort ?? (scheme === 'ws' ? 80 : 443);
  const query = uri.query === undefined ? '' : `?${uri.query}`;
  return {
    uri,
    authority: uri.writtenPort === undefined ? uri.host : `${uri.host}:${port}`,
    host: uri.host,
    port,
    path: `${uri.path || '/'}${query}`.replace(/[^\x21-\x7e]+/g, encodeURIComponent),
  };
}

async function dial(host: string, port: number): Promise<Socket> {
  const socket = connect({ host, port, noDelay: true });
  await established(socket, 'connect');
  return socket;
}

function established(socket: Duplex, event: 'connect' | 'secureConnect'): Promise<void> {
  return new Promise((resolve, reject) => {
    socket.once('error', reject);
    socket.once(event, () => {
      socket.off('error', reject);
      resolve();
    });
  });
}

function tunnel(proxy: { host: string; port: number }, host: string, port: number): Promise<Duplex> {
  const path = `${host}:${port}`;
  return new Promise((resolve, reject) => {
    request({ ...proxy, method: 'CONNECT', path, headers: { host: path }, agent: false })
      .on('connect', (answer, socket, early) => {
        if (answer.statusCode !== 200) {
          socket.destroy();
          reject(new ConnectionError(`The proxy answered ${answer.statusCode}`));
          return;
        }
        if (early.length > 0) socket.unshift(early);
        resolve(socket);
      })
      .on('response', () => reject(new ConnectionError('The proxy refused')))
      .on('error', reject)
      .end();
  });
}

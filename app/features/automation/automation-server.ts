import { type Clock, systemClock } from '../../base/clock.ts';
import { FormatError, StateError } from '../../base/errors.ts';
import { Generation, type Run } from '../../base/generation.ts';
import { isJsonObject, type JsonObject, type JsonValue } from '../../base/json.ts';
import { sameText } from '../../base/same-text.ts';
import { within } from '../../base/time-limit.ts';
import { utf8Length } from '../../base/utf8.ts';
import { headerOf, isLoopbackAddress, isSocketUpgrade } from '../../platform/loopback-request.ts';
import type {
  HostSocket,
  LoopbackRequest,
  LoopbackServer,
  LoopbackServers,
} from '../../platform/platform.ts';

/** Carries out a command of the program beside the application, and tells how the application stands after it. */
export type AutomationCommand = (method: string, params: JsonObject) => Promise<JsonObject>;

const path = '/rpc';
const lifeMs = 600_000;
const commandMs = 40_000;
const windowMs = 1000;
const framesInWindow = 20;
const longestFrame = 4096;
const policyViolation = 1008;
const goingAway = 1001;
const commands: readonly unknown[] = ['getState', 'navigate', 'themePreview', 'search', 'openProduct'];

/**
 * Local server for automation: through it a program on the same phone drives the application. It is open only while the
 * phone wants it, ten minutes at most, for one connection at a time that knows the token.
 */
export class AutomationServer {
  private readonly _onCommand: AutomationCommand;
  private readonly _onRevoked: () => void;
  private readonly _servers: LoopbackServers;
  private readonly _clock: Clock;
  private readonly _generation = new Generation();
  private readonly _sockets = new Set<HostSocket>();
  /** A request has passed, and its websocket is not there yet. */
  private _upgrading: Run | undefined;
  private _server: LoopbackServer | undefined;
  private _token: string | undefined;
  private _lifeTimer: { cancel(): void } | undefined;

  /** `onRevoked` is called whenever a session ends. */
  constructor(
    onCommand: AutomationCommand,
    onRevoked: () => void,
    servers: LoopbackServers,
    clock: Clock = systemClock,
  ) {
    this._onCommand = onCommand;
    this._onRevoked = onRevoked;
    this._servers = servers;
    this._clock = clock;
  }

  /** Gives the port on which whoever knows the token is heard. */
  async enable(token: string): Promise<number> {
    if (!/^[a-f0-9]{64}$/.test(token)) throw new FormatError('Invalid local session');
    const ended = this.disable();
    const earlier = this._generation.join();
    await ended;
    // Whoever closes the door while its former session still ends means this one too.
    if (earlier.stale) throw new StateError('Local session revoked');
    const run = this._generation.next();
    const server = await this._servers.listen((request) => this._accept(request, run));
    if (run.stale) {
      await server.close();
      throw new StateError('Local session revoked');
    }
    this._server = server;
    this._token = token;
    this._lifeTimer = this._clock.after(lifeMs, () => void this.disable());
    return server.port;
  }

  async disable(): Promise<void> {
    this._generation.end();
    this._token = undefined;
    this._lifeTimer?.cancel();
    this._lifeTimer = undefined;
    const server = this._server;
    this._server = undefined;
    const sockets = [...this._sockets];
    this._sockets.clear();
    this._onRevoked();
    for (const socket of sockets) socket.close(goingAway);
    await server?.close().catch(() => undefined); // the phone's side is gone, and the server with it
  }

  private _accept(request: LoopbackRequest, run: Run): void {
    if (this._admits(request, run)) void this._serve(request, run);
    else request.refuse();
  }

  private _admits(request: LoopbackRequest, run: Run): boolean {
    return (
      !run.stale &&
      isLoopbackAddress(request.remoteAddress) &&
      headerOf(request, 'origin') === undefined &&
      request.method === 'GET' &&
      request.target === path &&
      this._authorized(headerOf(request, 'authorization')) &&
      isSocketUpgrade(request) &&
      this._sockets.size === 0 &&
      (this._upgrading?.stale ?? true)
    );
  }

  private _authorized(header: string | undefined): boolean {
    return this._token !== undefined && header !== undefined && sameText(header, `Bearer ${this._token}`);
  }

  private async _serve(request: LoopbackRequest, run: Run): Promise<void> {
    const socket = await this._upgrade(request, run);
    if (!socket) return;
    if (run.stale) {
      socket.close();
      return;
    }
    this._sockets.add(socket);
    try {
      await this._converse(socket, run);
    } catch {
      // The connection broke: whoever was there is gone.
    } finally {
      this._sockets.delete(socket);
    }
  }

  /** The place is taken as soon as a request has passed, lest two upgrades at once both find it free. */
  private async _upgrade(request: LoopbackRequest, run: Run): Promise<HostSocket | undefined> {
    this._upgrading = run;
    try {
      return await request.upgrade({ mostBytes: longestFrame });
    } catch {
      return undefined; // the other side has gone meanwhile
    } finally {
      if (this._upgrading === run) this._upgrading = undefined;
    }
  }

  /** Takes up one frame after the other, each when the one before is answered. */
  private async _converse(socket: HostSocket, run: Run): Promise<void> {
    let since = this._clock.monotonic();
    let count = 0;
    for await (const frame of socket.messages) {
      if (run.stale) return;
      const now = this._clock.monotonic();
      if (now - since >= windowMs) {
        since = now;
        count = 0;
      }
      count++;
      if (count > framesInWindow || typeof frame !== 'string' || utf8Length(frame) > longestFrame) {
        socket.close(policyViolation);
        return;
      }
      const answer = await this._answer(frame);
      if (run.stale) return;
      socket.send(answer);
    }
  }

  private async _answer(frame: string): Promise<string> {
    const { request, id } = readFrame(frame);
    try {
      const { method, params } = readCommand(request);
      const work = this._onCommand(method, params);
      const result = await within(this._clock, commandMs, work, 'The command takes too long');
      return `{"id":${id},"result":${JSON.stringify(result)}}`;
    } catch {
      return `{"id":${id},"error":"command_rejected"}`; // why is not for the other side
    }
  }
}

/** The id is JSON as it was written: programs count with numbers that are too long for this language. */
function readFrame(frame: string): { readonly request: JsonValue | undefined; readonly id: string } {
  const ids = new Map<unknown, string>();
  function note(this: unknown, key: string, value: JsonValue, context?: { readonly source?: string }) {
    if (key === 'id') ids.set(this, context?.source ?? JSON.stringify(value));
    return value;
  }
  try {
    const request = JSON.parse(frame, note) as JsonValue;
    return { request, id: ids.get(request) ?? 'null' };
  } catch {
    return { request: undefined, id: 'null' }; // what is no JSON is refused like every other wrong request
  }
}

function readCommand(request: JsonValue | undefined): { method: string; params: JsonObject } {
  if (!isJsonObject(request)) throw new FormatError('Not a request');
  const { id = null, method, params } = request;
  if (id !== null && typeof id !== 'string' && !Number.isInteger(id)) throw new FormatError('Invalid id');
  if (typeof method !== 'string' || !commands.includes(method)) throw new FormatError('Unsupported command');
  if (params !== undefined && params !== null && !isJsonObject(params)) {
    throw new FormatError('Invalid parameters');
  }
  return { method, params: params ?? {} };
}

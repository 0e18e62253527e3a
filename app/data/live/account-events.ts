import { BackOff } from '../../base/back-off.ts';
import { type Clock, systemClock, type Timer } from '../../base/clock.ts';
import { FormatError } from '../../base/errors.ts';
import { Generation, type Run } from '../../base/generation.ts';
import { isInteger, type JsonObject, objectList, textForm } from '../../base/json.ts';
import type { Account } from '../session/account.ts';
import { accountInvalidatedKind, readAccountKind, type ShopEvent } from './event-kinds.ts';

const mostEvents = 100;
const shortestWait = 700;
const longestWait = 30_000;
const streamPause = 60_000;

/** Long polling for the events of the signed-in account, while no websocket tells them. */
export class AccountEvents {
  private readonly _auth: Account;
  private readonly _streamAllowed: () => boolean;
  private readonly _onEvent: (event: ShopEvent) => void;
  private readonly _clock: Clock;
  private readonly _runs = new Generation();
  private readonly _backOff = new BackOff(2000, 45_000);
  private _session: string | undefined;
  private _cursor = 0;
  /** On the monotonic clock. */
  private _streamBlockedUntil = 0;
  private _question = new AbortController();
  private _timer: Timer | undefined;
  private _live = false;

  constructor(options: {
    auth: Account;
    /** Whether the form of an event stream may be tried; the other one always works. */
    streamAllowed: () => boolean;
    onEvent: (event: ShopEvent) => void;
    clock?: Clock;
  }) {
    this._auth = options.auth;
    this._streamAllowed = options.streamAllowed;
    this._onEvent = options.onEvent;
    this._clock = options.clock ?? systemClock;
  }

  /** The last question was answered, so that nobody else has to ask. */
  get live(): boolean {
    return this._live;
  }

  start(session: string): void {
    if (session === this._session) return;
    this.stop();
    this._session = session;
    this._backOff.reset();
    this._question = new AbortController();
    void this._read(session, this._runs.next());
  }

  /** Forgets how far it has read: the next start begins anew. */
  stop(): void {
    this._runs.end();
    this._question.abort();
    this._timer?.cancel();
    this._session = undefined;
    this._cursor = 0;
    this._streamBlockedUntil = 0;
    this._live = false;
  }

  private async _read(session: string, run: Run): Promise<void> {
    const isCurrent = () => !run.stale && this._auth.sessionIdentity === session;
    if (!isCurrent()) return;
    const began = this._clock.monotonic();
    let wait: number;
    try {
      const reply = await this._ask(isCurrent);
      if (!isCurrent()) return;
      const { cursor, events } = readReply(reply, this._cursor);
      this._live = true;
      if (reply.reset === true) {
        this._onEvent({ about: 'account', name: accountInvalidatedKind, eventId: undefined });
      }
      for (const event of events.slice(0, mostEvents)) {
        if (!isCurrent()) return;
        this._deliver(event);
      }
      if (!isCurrent()) return;
      this._cursor = cursor;
      this._backOff.reset();
      wait = waitAfter(reply, this._clock.monotonic() - began);
    } catch {
      if (!isCurrent()) return;
      this._live = false;
      wait = this._backOff.next();
    }
    this._timer = this._clock.after(wait, () => void this._read(session, run));
  }

  /** Asks for an event stream where that may work, and otherwise, or when it fails, for plain JSON. */
  private async _ask(isCurrent: () => boolean): Promise<JsonObject> {
    const { signal } = this._question;
    if (this._streamAllowed() && this._clock.monotonic() >= this._streamBlockedUntil) {
      try {
        return await this._auth.readAccountEventStream(this._cursor, signal);
      } catch (error) {
        if (!isCurrent()) throw error;
        this._streamBlockedUntil = this._clock.monotonic() + streamPause;
      }
    }
    return this._auth.request('GET', `/account/events?cursor=${this._cursor}&wait=20`, { signal });
  }

  private _deliver(event: JsonObject): void {
    const name = readAccountKind(textForm(event.event ?? event.name));
    const eventId = typeof event.event_id === 'string' ? event.event_id : undefined;
    if (name) this._onEvent({ about: 'account', name, eventId });
  }
}

function readReply(reply: JsonObject, sent: number): { cursor: number; events: readonly JsonObject[] } {
  const { cursor, events, reset } = reply;
  const isValid = isInteger(cursor) && cursor >= 0 && (cursor >= sent || reset === true);
  if (!isValid || !Array.isArray(events)) throw new FormatError('Invalid account event cursor');
  return { cursor, events: objectList(events) };
}

/** The shop holds a question until there is news; one that comes back at once must not be repeated at once. */
function waitAfter(reply: JsonObject, took: number): number {
  const { events, has_more: hasMore, retry_after_ms: retryAfter } = reply;
  const isQuiet = hasMore === false && Array.isArray(events) && events.length === 0;
  if (isQuiet && isInteger(retryAfter) && retryAfter > 0) {
    return Math.min(Math.max(retryAfter, shortestWait), longestWait) + Math.floor(Math.random() * 201);
  }
  return hasMore === true || took >= shortestWait ? 0 : shortestWait;
}

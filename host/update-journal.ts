import { randomUUID } from 'node:crypto';
import { instantText } from '../app/base/instant.ts';
import { type JsonObject, objectList, objectMap } from '../app/base/json.ts';
import { UpdateEventBody } from '../app/features/updates/update-event-records.ts';
import type { JournalPage } from '../app/platform/phone-methods.ts';
import { readState, writeState } from './state-file.ts';

const mostEvents = 500;

interface Target {
  readonly versionCode: number;
  readonly sha256: string;
}

/** What the phone has written down of its updates, the oldest first, until the shop has heard of it. */
export class UpdateJournal {
  private readonly _file: string;
  private _enabled: boolean;
  private _events: readonly UpdateEventBody[];
  private _overflow: number;
  /** All events about one release belong together. */
  private _cycles: JsonObject;
  private _attempts: JsonObject;

  constructor(file: string) {
    this._file = file;
    const kept = readState(file);
    this._enabled = kept.enabled === true;
    this._events = objectList(kept.events).flatMap(readEvent);
    this._overflow = Number(kept.overflow ?? 0);
    this._cycles = objectMap(kept.cycles);
    this._attempts = objectMap(kept.attempts);
  }

  configure(enabled: boolean): void {
    this._enabled = enabled;
    if (!enabled) this._events = [];
    this._keep();
  }

  /** Another try to get this release. */
  beginAttempt({ sha256 }: Target): void {
    this._attempts = { ...this._attempts, [sha256]: Number(this._attempts[sha256] ?? 0) + 1 };
  }

  record(
    event: string,
    target: Target | undefined,
    installed: number,
    more: { readonly isAttempt?: boolean; readonly outcome?: string; readonly details?: JsonObject } = {},
  ): void {
    if (!this._enabled || !target) return;
    const { versionCode, sha256 } = target;
    this._cycles = { ...this._cycles, [sha256]: this._cycles[sha256] ?? randomUUID() };
    // An event that breaks a rule would keep the application from reading all others.
    const body = UpdateEventBody.fromJson({
      schema_version: 1,
      intent_id: randomUUID(),
      cycle_id: this._cycles[sha256] ?? null,
      platform: 'flutter_android',
      channel: 'stable',
      event,
      outcome: more.outcome ?? 'observed',
      attempt: more.isAttempt ? Math.max(1, Number(this._attempts[sha256] ?? 1)) : 0,
      observed_at: instantText(Date.now()),
      from: { version_code: installed },
      target: { version_code: versionCode, sha256 },
      ...more.details,
    });
    const events = [...this._events, body];
    this._overflow += Math.max(0, events.length - mostEvents);
    this._events = events.slice(-mostEvents);
    this._keep();
  }

  /** The events after the one with this id; from the first when that is the last or gone, so that none waits for ever. */
  pending(after: string | undefined, limit: number): JournalPage {
    const at = this._events.findIndex(({ intentId }) => intentId === after) + 1;
    const from = at === this._events.length ? 0 : at;
    const events = this._events.slice(from, from + limit);
    return {
      schema_version: 1,
      unreadable: false,
      events: events.map((event) => ({ body: event.toJson(), payload_hash: event.payloadHash })),
      overflow: this._overflow,
      coverage_unknown: 0,
    };
  }

  acknowledge(id: unknown, hash: unknown): boolean {
    const left = this._events.filter(({ intentId, payloadHash }) => intentId !== id || payloadHash !== hash);
    const isKnown = left.length < this._events.length;
    this._events = left;
    if (isKnown) this._keep();
    return isKnown;
  }

  private _keep(): void {
    writeState(this._file, {
      enabled: this._enabled,
      events: this._events.map((event) => event.toJson()),
      overflow: this._overflow,
      cycles: this._cycles,
      attempts: this._attempts,
    });
  }
}

function readEvent(json: JsonObject): readonly UpdateEventBody[] {
  try {
    return [UpdateEventBody.fromJson(json)];
  } catch {
    return []; // an older version wrote it by other rules
  }
}

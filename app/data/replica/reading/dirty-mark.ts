import type { Clock } from '../../../base/clock.ts';
import { StateError } from '../../../base/errors.ts';
import { parseObject } from '../../../base/json.ts';
import { SerialChain } from '../../../base/serial-chain.ts';
import { Throttle } from '../../../base/throttle.ts';
import { type CatalogStorage, dirtyMarkKey, doubtKey } from '../../catalog-storage.ts';

/** A shop that sells all day has the mark written once in so many milliseconds, not with each piece. */
const pauseMs = 5000;

/**
 * Version token in the storage, new with every known change of the shop's catalog: a stored snapshot is current only while
 * the token is the one under which it was built. A mere doubt changes it as well, and keeps the former one beside it, in
 * case the doubt proves to be unfounded.
 */
export class DirtyMark {
  private readonly _storage: CatalogStorage;
  private readonly _clock: Clock;
  private readonly _writes = new SerialChain();
  private readonly _pace: Throttle;
  /** Changes that are not written yet. */
  private _waiting: (() => Promise<void>)[] = [];
  private _token: string | undefined;
  /** That of the last change that is more than a doubt. */
  private _certainToken: string | undefined;
  private _failed = false;

  constructor(storage: CatalogStorage, clock: Clock) {
    this._storage = storage;
    this._clock = clock;
    this._pace = new Throttle(clock, pauseMs, () => this._writeWaiting());
  }

  /** The last change could not be written down. */
  get failed(): boolean {
    return this._failed;
  }

  /** `change` counts the changes, so that two within a microsecond differ. */
  renew(change: number, { isDoubt = false } = {}): void {
    const token = `${Math.floor(this._clock.now() * 1000)}:${change}`;
    this._token = token;
    if (!isDoubt) this._certainToken = token;
    this._waiting.push(async () => {
      // When many changes come at once, only the last one counts; but a doubt never stands for a change.
      if (token !== (isDoubt ? this._token : this._certainToken)) return;
      // Without the note the doubt counts as a change.
      if (isDoubt && !this._failed) await this._noteDoubt(token).catch(() => undefined);
      await this._write(token).catch(() => undefined);
    });
    this._pace.request();
  }

  /** Whether nothing but doubts lies between the mark `certain` and the present one, `doubted`. */
  async isDoubt(doubted: string, certain: string): Promise<boolean> {
    const doubt = await this._readDoubt();
    return doubt.mark === doubted && doubt.certain === certain && (await this._readMark()) === doubted;
  }

  /** Goes back from the mark `doubted` to `certain`; false when more than doubts lies between them. */
  dispelDoubt(doubted: string, certain: string): Promise<boolean> {
    this._writeWaiting();
    return this._writes.run(async () => {
      if (!(await this.isDoubt(doubted, certain))) return false;
      this._token = certain;
      await this._write(certain);
      return true;
    });
  }

  /** The whole catalog was read under the present mark: a later doubt goes back to this one, not beyond. */
  async forgetDoubt(): Promise<void> {
    this._writeWaiting();
    await this._writes.run(() => this._storage.remove(doubtKey));
  }

  /** Ends when every change until now is written, or has failed to be. */
  settled(): Promise<void> {
    this._writeWaiting();
    return this._writes.idle();
  }

  /** Writes the last change again if that failed before; fails when it does again. */
  async repair(): Promise<void> {
    await this.settled();
    if (!this._failed) return;
    if (this._token === undefined) throw new StateError('The catalog has no dirty mark');
    await this._write(this._token);
  }

  /** The empty text when there is none. */
  async read(): Promise<string> {
    await this.settled();
    return this._readMark();
  }

  private _writeWaiting(): void {
    for (const write of this._waiting.splice(0)) void this._writes.run(write);
  }

  private async _readMark(): Promise<string> {
    return (await this._storage.read(dirtyMarkKey)) ?? '';
  }

  private async _noteDoubt(token: string): Promise<void> {
    const mark = await this._readMark();
    const earlier = await this._readDoubt();
    const certain = earlier.mark === mark ? earlier.certain : mark;
    await this._storage.write(doubtKey, JSON.stringify({ mark: token, certain }));
  }

  private async _readDoubt(): Promise<{ readonly mark?: unknown; readonly certain?: unknown }> {
    return parseObject(await this._storage.read(doubtKey));
  }

  private async _write(token: string): Promise<void> {
    try {
      await this._storage.write(dirtyMarkKey, token);
      this._failed = false;
    } catch (error) {
      this._failed = true;
      throw error;
    }
  }
}

import type { Clock } from '../../base/clock.ts';
import { StateError } from '../../base/errors.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import { type CatalogStorage, dirtyMarkKey } from '../catalog-storage.ts';

/**
 * A text in the storage that changes with every known change of the shop's catalog. A stored snapshot is
 * current only while the mark is still the one under which it was built.
 */
export class DirtyMark {
  private readonly _storage: CatalogStorage;
  private readonly _clock: Clock;
  private readonly _writes = new SerialChain();
  private _token: string | undefined;
  private _failed = false;

  constructor(storage: CatalogStorage, clock: Clock) {
    this._storage = storage;
    this._clock = clock;
  }

  /** The last change could not be written down. */
  get failed(): boolean {
    return this._failed;
  }

  /** `change` counts the changes, so that two within a microsecond differ. */
  renew(change: number): void {
    const token = `${Math.floor(this._clock.now() * 1000)}:${change}`;
    this._token = token;
    void this._writes.run(async () => {
      // When many changes come at once, only the last one counts.
      if (token === this._token) await this._write(token).catch(() => undefined);
    });
  }

  /** Ends when every change until now is written, or has failed to be. */
  settled(): Promise<void> {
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
    return (await this._storage.read(dirtyMarkKey)) ?? '';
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

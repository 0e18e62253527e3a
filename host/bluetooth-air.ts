import { randomBytes } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir, userInfo } from 'node:os';
import { join } from 'node:path';
import { isInteger, parseObject } from '../app/base/json.ts';

/** Where the phones of one person on this machine are near each other. */
export const usualAir = join(tmpdir(), `zelvora-air-${userInfo().username}`);

interface Beacon {
  readonly code: string;
  readonly url: string;
  readonly until: number;
}

/** What goes through the air between the stand-in phones of this machine: everybody near can read all of it. */
export class BluetoothAir {
  private readonly _folder: string;

  constructor(folder: string) {
    this._folder = folder;
  }

  /** Lets everybody near read the address, for so long at most. Gives the way to end it. */
  advertise(code: string, url: string, forMs: number): () => void {
    mkdirSync(this._folder, { recursive: true, mode: 0o700 });
    const file = join(this._folder, `${randomBytes(8).toString('hex')}.json`);
    const beacon: Beacon = { code, url, until: Date.now() + forMs };
    writeFileSync(file, JSON.stringify(beacon), { mode: 0o600 });
    return () => rmSync(file, { force: true });
  }

  /** The codes of all who send at this moment; who comes last stands last, so that none moves away under a finger. */
  get codes(): readonly string[] {
    const beacons = this._beacons().toSorted((a, b) => a.until - b.until);
    return [...new Set(beacons.map(({ code }) => code))];
  }

  read(code: string): string | undefined {
    return this._beacons().find((beacon) => beacon.code === code)?.url;
  }

  private _beacons(): readonly Beacon[] {
    let names: readonly string[];
    try {
      names = readdirSync(this._folder);
    } catch {
      return []; // nobody has sent anything yet
    }
    return names.flatMap((name) => {
      const beacon = readBeacon(join(this._folder, name));
      if (!beacon) return []; // it has just ended, or is just being written
      if (beacon.until > Date.now()) return [beacon];
      rmSync(join(this._folder, name), { force: true }); // its phone was switched off
      return [];
    });
  }
}

function readBeacon(file: string): Beacon | undefined {
  try {
    const { code, url, until } = parseObject(readFileSync(file, 'utf8'));
    return typeof code === 'string' && typeof url === 'string' && isInteger(until)
      ? { code, url, until }
      : undefined;
  } catch {
    return undefined;
  }
}

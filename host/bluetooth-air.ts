import { randomBytes } from 'node:crypto';
import {
  closeSync,
  constants,
  fstatSync,
  opendirSync,
  openSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir, userInfo } from 'node:os';
import { join } from 'node:path';
import { isInteger, parseObject } from '../app/base/json.ts';
import { privateFolder } from './private-files.ts';

/** Where the phones of one person on this machine are near each other. */
export const usualAir = join(tmpdir(), `zelvora-air-${userInfo().username}`);

/** Somebody else may have made the folder, and left there what he likes. */
const mostFiles = 100;
const longestBeacon = 1000;
/** The page that chooses has room for no more. */
const mostCodes = 6;

interface Beacon {
  readonly code: string;
  readonly url: string;
  readonly until: number;
}

/** Simulates Bluetooth between the stand-in phones of this machine: what one sends, all near it can read. */
export class BluetoothAir {
  private readonly _folder: string;

  constructor(folder: string) {
    this._folder = folder;
  }

  /** Lets everybody near read the address, for so long at most. Returns the function that ends it. */
  advertise(code: string, url: string, forMs: number): () => void {
    const file = join(privateFolder(this._folder), `${randomBytes(8).toString('hex')}.json`);
    const beacon: Beacon = { code, url, until: Date.now() + forMs };
    writeFileSync(file, JSON.stringify(beacon), { mode: 0o600 });
    return () => rmSync(file, { force: true });
  }

  /** The codes of all who send at this moment; who comes last stands last, so that none moves away under a finger. */
  get codes(): readonly string[] {
    const beacons = this._beacons().toSorted((a, b) => a.until - b.until);
    return [...new Set(beacons.map(({ code }) => code))];
  }

  /** As many as there is room for, so that everybody comes into sight some time, however many others send. */
  codesInTurn(turn: number): readonly string[] {
    const { codes } = this;
    if (codes.length <= mostCodes) return codes;
    const first = (turn * mostCodes) % codes.length;
    return [...codes.slice(first), ...codes.slice(0, first)].slice(0, mostCodes);
  }

  /** Nothing where two send different addresses under one code: nobody could say which is meant. */
  read(code: string): string | undefined {
    const urls = new Set(this._beacons().flatMap((beacon) => (beacon.code === code ? [beacon.url] : [])));
    return urls.size === 1 ? [...urls][0] : undefined;
  }

  private _beacons(): readonly Beacon[] {
    return this._names().flatMap((name) => {
      const beacon = readBeacon(join(this._folder, name));
      if (!beacon) return []; // it has just ended, or is just being written
      if (beacon.until > Date.now()) return [beacon];
      remove(join(this._folder, name)); // its phone was switched off
      return [];
    });
  }

  private _names(): readonly string[] {
    const names: string[] = [];
    try {
      using folder = opendirSync(this._folder);
      for (let entry = folder.readSync(); entry && names.length < mostFiles; entry = folder.readSync())
        names.push(entry.name);
    } catch {
      // Nobody has sent anything yet.
    }
    return names;
  }
}

/** Only a small, plain file is one, and nothing is waited for: what pretends to be a file may never end. */
function readBeacon(path: string): Beacon | undefined {
  try {
    const file = openSync(path, constants.O_RDONLY | constants.O_NONBLOCK | constants.O_NOFOLLOW);
    try {
      const found = fstatSync(file);
      if (!found.isFile() || found.size > longestBeacon) return undefined;
      const { code, url, until } = parseObject(readFileSync(file, 'utf8'));
      return typeof code === 'string' && typeof url === 'string' && isInteger(until)
        ? { code, url, until }
        : undefined;
    } finally {
      closeSync(file);
    }
  } catch {
    return undefined;
  }
}

function remove(path: string): void {
  try {
    rmSync(path, { force: true });
  } catch {
    // It belongs to somebody else.
  }
}

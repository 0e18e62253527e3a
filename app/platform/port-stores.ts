/*
 * Gives the page its preferences, secure store and files. Preferences live in memory from the
 * start, so getters answer at once, and setters change memory before they write to the host. Texts
 * too long for the start are entered as null and read when asked for, or ahead of time in batches.
 * The secure store and the files keep no copy and ask the host each time.
 */
import type { HostCalls, PageStart, PreferenceValue } from './contract.ts';
import type { Files, FilesDoor, Preferences, SecureStore } from './platform.ts';

type PreferenceWriter = Pick<HostCalls['preferences'], 'set' | 'remove'>;

/** The texts that were too long for the page's start. */
export interface LongTexts {
  /** Holds up the page. */
  readonly readNow: (key: string) => string | undefined;
  readonly read: HostCalls['preferences']['read'];
}

/**
 * Without a source a long text reads as undefined, and fetching it removes its key.
 */
const noTexts: LongTexts = { readNow: () => undefined, read: async () => [] };

/** How many long texts are fetched in one message. */
const textsAtOnce = 8;

export class PortPreferences implements Preferences {
  private readonly _host: PreferenceWriter;
  private readonly _longTexts: LongTexts;
  /** Null stands for a long text that has not been read yet. */
  private readonly _values: Map<string, PreferenceValue | null>;

  constructor(host: PreferenceWriter, stored: PageStart['preferences'], longTexts = noTexts) {
    this._host = host;
    // A copy, so that later writes leave the page's start as it was.
    this._values = new Map(stored);
    this._longTexts = longTexts;
  }

  /** Fetches the long texts that nobody has asked for yet, so that reading them later takes no time. */
  async fetchTexts(): Promise<void> {
    // Worked out anew for each round, so keys written or read in the meantime drop out. Twenty
    // missing texts take three rounds of 8, 8 and 4.
    const missing = () => [...this._values].filter(([, value]) => value === null).map(([key]) => key);
    for (let keys = missing(); keys.length > 0; keys = missing())
      await this._fetch(keys.slice(0, textsAtOnce));
  }

  keys(): readonly string[] {
    return [...this._values.keys()];
  }

  has(key: string): boolean {
    // True for a long text as well, even before it has been read.
    return this._values.has(key);
  }

  getBool(key: string): boolean | undefined {
    const value = this._values.get(key);
    // A value of another type counts as missing; it is not converted. The other getters do the
    // same.
    return typeof value === 'boolean' ? value : undefined;
  }

  getInt(key: string): number | undefined {
    const value = this._values.get(key);
    return typeof value === 'number' ? value : undefined;
  }

  getString(key: string): string | undefined {
    let value = this._values.get(key);
    if (value === null) {
      value = this._longTexts.readNow(key);
      // Kept, so that only the first reading holds up the page. If no text came, the null stays
      // and the next call tries again.
      if (value !== undefined) this._values.set(key, value);
    }
    return typeof value === 'string' ? value : undefined;
  }

  async loadString(key: string): Promise<string | undefined> {
    // After this the key has its text or is gone, so `getString` need not hold up the page.
    if (this._values.get(key) === null) await this._fetch([key]);
    return this.getString(key);
  }

  getStringList(key: string): readonly string[] | undefined {
    const value = this._values.get(key);
    // `typeof null` is 'object' too, so an unread long text has to be ruled out by itself.
    return typeof value === 'object' && value !== null ? value : undefined;
  }

  setBool(key: string, value: boolean): Promise<boolean> {
    return this._set(key, value);
  }

  setInt(key: string, value: number): Promise<boolean> {
    // Fractions such as 1.5 and integers too large to be exact are turned down, with neither
    // memory nor host touched.
    return Number.isSafeInteger(value) ? this._set(key, value) : Promise.resolve(false);
  }

  setString(key: string, value: string): Promise<boolean> {
    return this._set(key, value);
  }

  setStringList(key: string, value: readonly string[]): Promise<boolean> {
    // Copied, so that the caller's later changes to its list do not reach the stored value.
    return this._set(key, [...value]);
  }

  remove(key: string): Promise<boolean> {
    this._values.delete(key);
    return succeeded(this._host.remove(key));
  }

  private async _fetch(keys: readonly string[]): Promise<void> {
    const texts = await this._longTexts.read(keys);
    for (const [index, key] of keys.entries()) {
      // Whoever wrote or read in the meantime knows better.
      if (this._values.get(key) !== null) continue;
      // Texts are matched to keys by position. A key without a text is removed, since a null left
      // behind would keep `fetchTexts` asking without end.
      const text = texts[index];
      if (typeof text === 'string') this._values.set(key, text);
      else this._values.delete(key);
    }
  }

  private _set(key: string, value: PreferenceValue): Promise<boolean> {
    // A getter called right afterwards sees the new value. The promise tells only whether the host
    // wrote it; memory keeps the value even if that failed.
    this._values.set(key, value);
    return succeeded(this._host.set({ key, value }));
  }
}

/**
 * Turns a failed write into false, so callers have no rejection to catch.
 */
function succeeded(write: Promise<void>): Promise<boolean> {
  return write.then(
    () => true,
    () => false,
  );
}

export class PortSecureStore implements SecureStore {
  private readonly _host: HostCalls['secureStore'];

  constructor(host: HostCalls['secureStore']) {
    this._host = host;
  }

  async read(key: string): Promise<string | undefined> {
    return (await this._host.read(key)) ?? undefined;
  }

  write(key: string, value: string): Promise<void> {
    return this._host.write({ key, value });
  }

  delete(key: string): Promise<void> {
    return this._host.delete(key);
  }

  async readAll(): Promise<ReadonlyMap<string, string>> {
    return new Map(await this._host.readAll());
  }
}

export class PortFiles implements Files {
  readonly directories: Files['directories'];
  readonly door: FilesDoor | undefined;
  private readonly _host: HostCalls['files'];
  /**
   * Numbers the hash jobs, so that a cancel can name the one it means.
   */
  private _jobs = 0;

  constructor(host: HostCalls['files'], directories: Files['directories'], door?: FilesDoor) {
    this._host = host;
    this.directories = directories;
    this.door = door;
  }

  async length(path: string): Promise<number | undefined> {
    return (await this._host.length(path)) ?? undefined;
  }

  read(path: string, offset = 0, count?: number): Promise<Uint8Array> {
    return this._host.read({ path, offset, count: count ?? null });
  }

  write(path: string, bytes: Uint8Array): Promise<void> {
    return this._host.write({ path, bytes });
  }

  append(path: string, bytes: Uint8Array): Promise<void> {
    return this._host.append({ path, bytes });
  }

  truncate(path: string, length: number): Promise<void> {
    return this._host.truncate({ path, length });
  }

  flush(path: string): Promise<void> {
    return this._host.flush(path);
  }

  rename(from: string, to: string): Promise<void> {
    return this._host.rename({ from, to });
  }

  delete(path: string): Promise<void> {
    return this._host.delete(path);
  }

  list(path: string): ReturnType<Files['list']> {
    return this._host.list(path);
  }

  async sha256(path: string, signal?: AbortSignal): Promise<string> {
    signal?.throwIfAborted();
    const job = ++this._jobs;
    // A cancel that fails is ignored, because the pending `sha256` call tells the outcome anyway.
    const cancel = () => void this._host.cancelSha256(job).catch(() => undefined);
    signal?.addEventListener('abort', cancel);
    try {
      // An abort does not cut this wait short; it ends when the host answers. A hash that is
      // finished despite the abort is still returned.
      return await this._host.sha256({ job, path });
    } catch (error) {
      // After an abort the caller gets the signal's own reason instead of the error that the host
      // made of the cancel.
      signal?.throwIfAborted();
      throw error;
    } finally {
      signal?.removeEventListener('abort', cancel);
    }
  }
}

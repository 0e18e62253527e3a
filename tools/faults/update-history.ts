/*
 * Fetches one update again and again through the real update service, over a simulated disk and
 * server, until it is handed over or a fault is found. Each attempt gets a new disk, clock and
 * service, and only the files left by the attempt before carry over, as after a restart. The
 * simulated server also checks that a usable part is not fetched from the start again, and the
 * attempt checks the digest of what is handed over. The first fault found is kept.
 */
import { createHash } from 'node:crypto';
import { buildSettings } from '../../app/base/build-settings.ts';
import { ConnectionError } from '../../app/base/errors.ts';
import { FakeClock } from '../../app/base/fake-clock.testing.ts';
import { parseObject } from '../../app/base/json.ts';
import type { UpdateCandidate } from '../../app/features/updates/background-update-status.ts';
import { UpdateDelta } from '../../app/features/updates/update-delta.ts';
import { UpdateService } from '../../app/features/updates/update-service.ts';
import {
  type Files,
  HostError,
  type HttpClient,
  type HttpHead,
  type Platform,
} from '../../app/platform/platform.ts';
import { appPackage, packagePatch } from '../../sample-shop/media/app-package.ts';
import { Chance } from './chance.ts';
import type { HistoryEnd } from './history.ts';
import type { FoundFault } from './ledger.ts';

const packageName = buildSettings.applicationId;
const folder = '/updates';
const installedPath = '/installed.apk';
const packageBytes = 300_000;
const place = 'https://zelvora.example/apps/zelvora';
const digest = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex');

const installed = appPackage(1, packageBytes);
const target = appPackage(2, packageBytes);
const patch = packagePatch({ version: 1, bytes: installed }, { version: 2, bytes: target });
const served: Readonly<Record<string, Buffer>> = { [`${place}/2.apk`]: target, [`${place}/2.gz`]: patch };
/**
 * Sizes and digests are computed from the generated bytes, so they agree with what is served. The
 * delta starts from version 1, which the simulated device reports, so both the patch and the full
 * package are on offer.
 */
export const candidate: UpdateCandidate = {
  versionCode: 2,
  versionName: '2',
  minSdk: 1,
  bytes: packageBytes,
  sha256: digest(target),
  apkUrl: `${place}/2.apk`,
  releaseNotes: undefined,
  deltas: [
    new UpdateDelta({
      fromVersionCode: 1,
      fromSha256: digest(installed),
      sha256: digest(patch),
      bytes: patch.length,
      url: `${place}/2.gz`,
    }),
  ],
};

/** What a phone has on its disk, which may be full. Nothing that a dead phone was asked for ever ends. */
export class Disk {
  readonly files: Map<string, Buffer>;
  readonly death: Promise<'killed'>;
  isDead = false;
  private _die: () => void = () => undefined;
  private readonly _chance: Chance;
  private readonly _trouble: number;

  constructor(files: ReadonlyMap<string, Buffer>, chance: Chance, trouble: number) {
    this.files = new Map(files);
    this._chance = chance;
    this._trouble = trouble;
    this.death = new Promise((resolve) => {
      this._die = () => resolve('killed');
    });
  }

  /**
   * Callers await this before their effect, so a death here leaves the files as they were. Once
   * dead, the promise never settles and the caller is stopped for good, without an error it could
   * handle.
   */
  async step(): Promise<void> {
    if (!this.isDead && this._chance.happens(this._trouble)) {
      this.isDead = true;
      this._die();
    }
    if (this.isDead) await new Promise(() => undefined);
  }

  async write(path: string, bytes: Buffer): Promise<void> {
    await this.step();
    // Drawn apart from death. The old content stays, because the file is replaced only after this.
    if (this._chance.happens(this._trouble)) throw new HostError('no_space');
    this.files.set(path, bytes);
  }

  async digest(path: string): Promise<string> {
    await this.step();
    return digest(this._read(path));
  }

  private _read(path: string): Buffer {
    const bytes = this.files.get(path);
    if (!bytes) throw new HostError('not_found');
    return bytes;
  }

  readonly service: Files = {
    directories: { support: '/', cache: '/', temporary: '/' },
    length: async (path) => {
      await this.step();
      return this.files.get(path)?.length;
    },
    read: async (path, offset = 0, count = packageBytes) => {
      await this.step();
      return new Uint8Array(this._read(path).subarray(offset, offset + count));
    },
    write: (path, bytes) => this.write(path, Buffer.from(bytes)),
    append: (path, bytes) => this.write(path, Buffer.concat([this.files.get(path) ?? Buffer.of(), bytes])),
    truncate: async (path, length) => this.write(path, this._read(path).subarray(0, length)),
    flush: () => this.step(),
    // Nothing is awaited between the two changes, so a death cannot leave both names or neither. A
    // missing source throws before anything changes.
    rename: async (from, to) => {
      await this.step();
      this.files.set(to, this._read(from));
      this.files.delete(from);
    },
    delete: async (path) => {
      await this.step();
      this.files.delete(path);
    },
    // Lists the update folder whatever path is asked for, so the installed package does not
    // appear. The name is what follows the slash: /updates/a.apk gives a.apk.
    list: async () => {
      await this.step();
      return [...this.files]
        .filter(([path]) => path.startsWith(`${folder}/`))
        .map(([path, bytes]) => ({
          name: path.slice(folder.length + 1),
          kind: 'file',
          bytes: bytes.length,
          modifiedAt: 0,
        }));
    },
    sha256: (path) => this.digest(path),
  };
}

/**
 * One package is fetched until it is there, by a phone that dies and fills up, for a shopper who pauses it, from a
 * server that breaks off and publishes its files anew. What is handed over must be the package, and what had come
 * must not come again.
 */
export class UpdateHistory {
  private readonly _chance: Chance;
  private readonly _tell: (text: string) => void;
  /**
   * What survives from one attempt to the next; at first only the installed package.
   */
  private _files: ReadonlyMap<string, Buffer> = new Map([[installedPath, installed]]);
  private _edition = 1;
  private _fault: FoundFault | undefined;

  constructor({ seed, tell }: { seed: number; tell?: ((text: string) => void) | undefined }) {
    this._chance = new Chance(seed);
    this._tell = tell ?? (() => undefined);
  }

  async run(): Promise<HistoryEnd> {
    let kills = 0;
    for (let attempt = 1; !this._fault; attempt++) {
      // Trouble ends at some time; then the package must come.
      const trouble = attempt > 12 ? 0 : this._chance.pick([0, 0.01, 0.05]);
      const outcome = await this._attempt(trouble);
      this._tell(`${attempt}: ${outcome}`);
      if (outcome === 'killed') kills++;
      if (outcome === 'done') return { fault: this._fault, kills, edits: 1, outcomes: [] };
      if (outcome === 'stuck') this._fault ??= { kind: 'stuck', text: 'A preparation never ended' };
      // Trouble is 0 from attempt 13 on, so attempts 13 to 16 run undisturbed, and a failure of
      // the sixteenth is a fault.
      if (attempt > 15) this._fault ??= { kind: 'stuck', text: `The package never came: ${outcome}` };
    }
    return { fault: this._fault, kills, edits: 1, outcomes: [] };
  }

  private async _attempt(trouble: number): Promise<string> {
    const disk = new Disk(this._files, this._chance, trouble);
    const clock = new FakeClock();
    const device = { versionCode: 1, updateDirectory: folder, installedApkPath: installedPath, packageName };
    // Holds only files, download and channels; the cast hides from the type checker that the rest
    // is missing. The channel gives the same device for whatever is invoked.
    const platform = {
      files: disk.service,
      http: { download: this._download(disk, trouble) },
      channels: { invoke: async () => device },
    } as unknown as Platform;
    const service = new UpdateService(platform, clock);
    let patience: NodeJS.Timeout | undefined;
    // Runs on real time, not on the fake clock, so it also ends an attempt whose simulated time
    // stands still.
    const stuck = new Promise<'stuck'>((resolve) => {
      patience = setTimeout(resolve, 20_000, 'stuck');
    });
    const prepared = service
      .prepare(candidate, () => {
        if (this._chance.happens(trouble)) service.cancel(); // the shopper pauses it
      })
      .then(
        (path) => {
          // Read straight from the map, so the check itself cannot kill the phone. A missing file
          // counts as empty and fails the comparison.
          if (digest(disk.files.get(path) ?? Buffer.of()) !== candidate.sha256)
            this._fault ??= { kind: 'apart', text: 'Another package was handed over' };
          return 'done';
        },
        (error: Error) => error.message || error.name,
      );
    // A dead disk leaves the preparation pending for ever, so its death has to take part in the
    // race.
    const outcome = await Promise.race([prepared, disk.death, stuck]);
    clearTimeout(patience);
    // Copied before the cancel below, so nothing the old service still does can reach the next
    // attempt's files.
    this._files = new Map(disk.files);
    if (outcome === 'killed') {
      // With the phone its threads end.
      service.cancel();
      await clock.advance(5000);
    }
    return outcome;
  }

  private _download(disk: Disk, trouble: number): HttpClient['download'] {
    return async ({ url, headers = {}, signal }, path, { offset = 0, accept, progress } = {}) => {
      // Publishing anew changes the etag but not the bytes, so a part fetched under the old etag
      // can no longer be continued.
      if (this._chance.happens(trouble)) this._edition++;
      const body = served[url] ?? Buffer.of();
      const etag = `"${this._edition}"`;
      const part = disk.files.get(path);
      // The etag noted beside the part tells whether it could be continued. If it is still current
      // and no range is asked for, bytes already on the disk are being fetched again.
      const record = parseObject(disk.files.get(`${path}.http.json`));
      if (part?.length && record.etag === etag && !headers.Range)
        this._fault ??= { kind: 'lost', text: `${part.length} bytes that had come were asked for again` };
      // The rest is sent only if the range starts at the offset and the etag is current. For the
      // full package at offset 100000 that means status 206, a length of 200000 and the range
      // 100000-299999/300000; otherwise it is status 200 and everything from 0.
      const isRest = headers.Range === `bytes=${offset}-` && headers['If-Range'] === etag;
      const start = isRest ? offset : 0;
      const head: HttpHead = {
        status: isRest ? 206 : 200,
        reason: '',
        headerList: [],
        headers: new Map([
          ['etag', etag],
          ['content-length', String(body.length - start)],
          ...(isRest ? [['content-range', `bytes ${start}-${body.length - 1}/${body.length}`] as const] : []),
        ]),
      };
      // Awaited before the first write, so a refusal leaves the part on the disk untouched.
      await accept?.(head);
      let all = isRest ? (disk.files.get(path) ?? Buffer.of()) : Buffer.of();
      const isSpoiled = this._chance.happens(trouble);
      // With trouble at 0.05 the transfer breaks in 40 percent of the cases, somewhere after the
      // start; with 0 it runs to the end.
      const end = this._chance.happens(trouble * 8)
        ? start + this._chance.below(body.length - start)
        : body.length;
      while (all.length < end) {
        signal?.throwIfAborted();
        // At least one byte, so the loop moves on, and never beyond the end. Buffer.from copies,
        // so spoiling a piece leaves the served package intact.
        const piece = Buffer.from(
          body.subarray(all.length, Math.min(end, all.length + 1 + this._chance.below(90_000))),
        );
        // One flipped bit keeps the length right, so only a digest can reveal it.
        if (isSpoiled) piece[0] = (piece[0] ?? 0) ^ 1;
        all = Buffer.concat([all, piece]);
        // Writes the whole file so far. If this dies or finds the disk full, the pieces before it
        // remain. Progress is told only after the write and counts this transfer alone, without
        // the part it continued.
        await disk.write(path, all);
        progress?.(all.length - start);
      }
      if (end < body.length) throw new ConnectionError('The transfer broke');
      return { ...head, written: all.length - start };
    };
  }
}

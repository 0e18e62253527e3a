import { type Clock, systemClock } from '../../base/clock.ts';
import { isDigest } from '../../base/digest.ts';
import { ConnectionError, FormatError, StateError } from '../../base/errors.ts';
import { parseExactJson } from '../../base/exact-json.ts';
import { Generation, type Run } from '../../base/generation.ts';
import { decodeUtf8, isJsonObject, type JsonObject, textForm } from '../../base/json.ts';
import { retryOnce } from '../../base/retry-once.ts';
import { within } from '../../base/time-limit.ts';
import { readBounded } from '../../data/response-body.ts';
import { HostError, type Platform } from '../../platform/platform.ts';
import type { UpdateCandidate } from './background-update-status.ts';
import { DeltaWorker } from './delta-worker.ts';
import { DistributionPolicy } from './distribution-policy.ts';
import { fetchInPieces } from './fetch-in-pieces.ts';
import { longestManifest, readReleaseManifest, requireTrusted } from './release-manifest.ts';
import { ReleaseNotes } from './release-notes.ts';
import { ResumableFiles } from './resumable-files.ts';
import { trustedManifestUri } from './update-addresses.ts';
import { largestPackage, type UpdateDelta, validUpdateDelta } from './update-delta.ts';

const ownFiles =
  /^zelvora-\d+(?:-[a-f0-9]{64})?\.apk(?:\.part(?:\.http\.json)?|\.rebuilding|\.[a-f0-9]{64}\.zvl\.gz\.part(?:\.http\.json)?)?$/;

/** What a preparation is doing: a file comes, the package is rebuilt from a patch, or its digest is computed. */
export type UpdatePhase = 'downloading' | 'preparing' | 'verifying';

export interface UpdateProgress {
  readonly phase: UpdatePhase;
  /** Bytes done in this phase, of `total`. */
  readonly progress: number;
  readonly total: number;
  /** A download has just written bytes. */
  readonly wroteBytes: boolean;
}

export type ProgressListener = (progress: UpdateProgress) => void;

/** Finds the newest release and brings its package to the disk, checked to the last byte. It installs nothing. */
export class UpdateService {
  private readonly _platform: Pick<Platform, 'channels' | 'http' | 'files'>;
  private readonly _clock: Clock;
  private readonly _downloads: ResumableFiles;
  /** Rises with every preparation and every cancel; whoever has an older number stops. */
  private readonly _runs = new Generation();
  private _activeClient: AbortController | undefined;
  private _activePreparation: Promise<string> | undefined;
  private _discarding = false;
  /** Rebuilds a package at this moment. */
  private _worker: DeltaWorker | undefined;

  constructor(platform: Pick<Platform, 'channels' | 'http' | 'files'>, clock: Clock = systemClock) {
    this._platform = platform;
    this._clock = clock;
    this._downloads = new ResumableFiles(platform, clock);
  }

  /** The application may update itself. */
  static get supported(): boolean {
    return DistributionPolicy.current.directUpdates;
  }

  /** Asks the shop for the newest release; nothing when the installed version is not older. */
  async check(manifest: string): Promise<UpdateCandidate | undefined> {
    requireDirectDistribution();
    const address = requireTrusted(manifest).toString();
    if (!trustedManifestUri(manifest)) throw new FormatError('Invalid update manifest');
    const client = new AbortController();
    try {
      const ask = () =>
        this._platform.http.send({
          url: address,
          headers: { 'Accept-Encoding': 'identity', 'Cache-Control': 'no-cache' },
          signal: client.signal,
        });
      const answer = await within(this._clock, 18_000, retryOnce(ask), 'The release manifest did not come');
      if (answer.status !== 200) throw new ConnectionError('Manifest unavailable');
      const text = decodeUtf8(await readBounded(answer, longestManifest, { clock: this._clock }));
      const value = text === undefined ? undefined : parseExactJson(text);
      if (value === undefined) throw new FormatError('The release manifest is not JSON');
      if (!isJsonObject(value)) throw new TypeError('The release manifest is not an object');
      const releaseNotes = ReleaseNotes.fromManifest(value);
      return readReleaseManifest(value, releaseNotes, await this._deviceInfo());
    } finally {
      client.abort();
    }
  }

  /** Gives the path of the checked package. One preparation runs at a time. */
  async prepare(candidate: UpdateCandidate, progress: ProgressListener): Promise<string> {
    requireDirectDistribution();
    if (this._discarding || this._activePreparation || this._activeClient)
      throw new StateError('An update operation is already active');
    const preparation = this._prepare(candidate, progress);
    this._activePreparation = preparation;
    try {
      return await preparation;
    } finally {
      if (this._activePreparation === preparation) this._activePreparation = undefined;
    }
  }

  /** Deletes what has arrived of a release. A finished package stays. */
  async discardPartial(candidate: UpdateCandidate): Promise<void> {
    requireDirectDistribution();
    if (this._discarding) throw new StateError('An update operation is already active');
    requireTrusted(candidate.apkUrl);
    if (candidate.versionCode <= 0 || !isDigest(candidate.sha256))
      throw new FormatError('Invalid APK metadata');
    this._discarding = true;
    try {
      const preparation = this._activePreparation;
      this.cancel();
      await preparation?.catch(() => undefined); // its failure is its caller's
      const file = `${updateFolder(await this._deviceInfo())}/${packageName(candidate)}`;
      await this._downloads.discard(`${file}.part`);
      for (const delta of usableDeltas(candidate)) await this._downloads.discard(patchFile(file, delta));
    } finally {
      this._discarding = false;
    }
  }

  /** Stops the running preparation. What has arrived stays for the next one. */
  cancel(): void {
    this._runs.end();
    this._worker?.cancel();
    if (UpdateService.supported)
      this._platform.channels.invoke('zelvora/platform', 'cancelUpdate').catch(() => undefined); // it may not know it
    this._activeClient?.abort(cancelled());
  }

  private async _prepare(candidate: UpdateCandidate, progress: ProgressListener): Promise<string> {
    const { apkUrl, bytes, versionCode, sha256 } = candidate;
    requireTrusted(apkUrl);
    if (!(bytes >= 1 && bytes <= largestPackage) || versionCode <= 0 || !isDigest(sha256))
      throw new FormatError('Invalid APK metadata');
    const run = this._runs.next();
    const client = new AbortController();
    this._activeClient = client;
    try {
      const device = await this._deviceInfo();
      this._active(run);
      const folder = updateFolder(device);
      const file = `${folder}/${packageName(candidate)}`;
      await this._tidy(folder, candidate, run);
      const { files } = this._platform;
      const found = await files.length(file);
      if (found !== undefined && found !== bytes) await files.delete(file);
      if (((await files.length(`${file}.part`)) ?? 0) > bytes) await files.delete(`${file}.part`);
      const verify = async (path: string, message: string) => {
        progress({ phase: 'verifying', progress: bytes, total: bytes, wroteBytes: false });
        const digest = await files.sha256(path, client.signal);
        this._active(run);
        if (digest === sha256) return;
        await files.delete(path);
        throw new FormatError(message);
      };
      if (found === bytes) await verify(file, 'Cached APK digest mismatch');
      else if (
        // What has begun to come whole goes on coming.
        ((await files.length(`${file}.part`)) ?? 0) > 0 ||
        !(await this._tryDelta(candidate, device, file, client, run, progress))
      ) {
        await this._fetch(apkUrl, bytes, `${file}.part`, client, run, progress);
        await verify(`${file}.part`, 'APK digest mismatch');
        await files.rename(`${file}.part`, file);
        await files.delete(ResumableFiles.recordOf(`${file}.part`));
      }
      this._active(run);
      return file;
    } finally {
      client.abort();
      if (this._activeClient === client) this._activeClient = undefined;
    }
  }

  /**
   * Makes the package out of the installed one and a small patch; true when it is there, checked. Fails only when the
   * preparation is not wanted any more: without a patch the whole package can still come.
   */
  private async _tryDelta(
    candidate: UpdateCandidate,
    { versionCode: installedVersion, installedApkPath: installed, packageName: name }: JsonObject,
    file: string,
    client: AbortController,
    run: Run,
    progress: ProgressListener,
  ): Promise<boolean> {
    const made = usableDeltas(candidate).filter((delta) => delta.fromVersionCode === installedVersion);
    if (made.length === 0 || typeof installed !== 'string' || !installed.startsWith('/')) return false;
    const { files } = this._platform;
    const output = `${file}.rebuilding`;
    const worker = new DeltaWorker(files, this._clock);
    this._worker = worker;
    const prepare = (bytes: number) =>
      progress({ phase: 'preparing', progress: bytes, total: candidate.bytes, wroteBytes: false });
    /** A patch that came whole and still was of no use. */
    let spent: string | undefined;
    try {
      prepare(0);
      this._active(run);
      const { sha256 } = await worker.run({ operation: 'inspect', path: installed });
      this._active(run);
      const [delta] = made
        .filter(({ fromSha256 }) => fromSha256 === sha256)
        .sort((a, b) => a.bytes - b.bytes);
      if (!delta) return false;
      const patch = patchFile(file, delta);
      if (((await files.length(patch)) ?? 0) > delta.bytes) await files.delete(patch);
      // One lost request must not make a patch into a whole package.
      await fetchInPieces({
        attempt: () => this._fetch(delta.url, delta.bytes, patch, client, run, progress),
        length: async () => {
          this._active(run);
          return (await files.length(patch)) ?? 0;
        },
      });
      spent = patch;
      this._active(run);
      prepare(0);
      this._active(run);
      await worker.run(
        {
          operation: 'apply',
          basePath: installed,
          patchPath: patch,
          outputPath: output,
          package: textForm(name),
          fromVersionCode: delta.fromVersionCode,
          toVersionCode: candidate.versionCode,
          baseSha256: delta.fromSha256,
          targetSha256: candidate.sha256,
          targetBytes: candidate.bytes,
          patchBytes: delta.bytes,
          patchSha256: delta.sha256,
        },
        (bytes) => !run.stale && prepare(bytes),
      );
      this._active(run);
      await files.rename(output, file);
      this._active(run);
      await this._downloads.discard(patch).catch(() => undefined); // the next release tidies it away
      return true;
    } catch {
      this._active(run); // a cancelled run keeps its patch for the next one
      if (spent !== undefined) await this._downloads.discard(spent).catch(() => undefined); // the next one judges it anew
      return false;
    } finally {
      worker.cancel();
      if (this._worker === worker) this._worker = undefined;
      await files.delete(output).catch(() => undefined); // the next preparation tidies it away
    }
  }

  private _fetch(
    url: string,
    total: number,
    part: string,
    client: AbortController,
    run: Run,
    progress: ProgressListener,
  ): Promise<void> {
    return this._downloads.fetch({
      url,
      total,
      part,
      client,
      check: () => this._active(run),
      progress: (bytes, wroteBytes) => progress({ phase: 'downloading', progress: bytes, total, wroteBytes }),
    });
  }

  /** Deletes what earlier releases have left in the folder. */
  private async _tidy(folder: string, candidate: UpdateCandidate, run: Run): Promise<void> {
    const name = packageName(candidate);
    const parts = [`${name}.part`, ...usableDeltas(candidate).map((delta) => patchFile(name, delta))];
    const kept = new Set([name, ...parts, ...parts.map(ResumableFiles.recordOf)]);
    for (const entry of await this._platform.files.list(folder)) {
      this._active(run);
      if (entry.kind !== 'file' || kept.has(entry.name) || !ownFiles.test(entry.name)) continue;
      await this._platform.files.delete(`${folder}/${entry.name}`);
    }
  }

  /** Fails when the preparation with this number is not wanted any more. */
  private _active(run: Run): void {
    requireDirectDistribution();
    if (run.stale) throw cancelled();
  }

  private async _deviceInfo(): Promise<JsonObject> {
    const info = (await this._platform.channels.invoke('zelvora/platform', 'deviceInfo')) ?? {};
    if (!isJsonObject(info)) throw new TypeError('The phone does not describe itself');
    return info;
  }
}

function requireDirectDistribution(): void {
  if (!UpdateService.supported) throw new StateError('Direct APK updates are unavailable');
}

function cancelled(): ConnectionError {
  return new ConnectionError('Cancelled', { aborted: true });
}

function updateFolder({ updateDirectory: folder }: JsonObject): string {
  if (typeof folder !== 'string' || !folder.startsWith('/'))
    throw new HostError('failed', 'Missing update directory');
  return folder;
}

function packageName({ versionCode, sha256 }: UpdateCandidate): string {
  return `zelvora-${versionCode}-${sha256}.apk`;
}

function patchFile(file: string, delta: UpdateDelta): string {
  return `${file}.${delta.sha256}.zvl.gz.part`;
}

function usableDeltas({ deltas, bytes, versionCode }: UpdateCandidate): readonly UpdateDelta[] {
  return deltas.filter((delta) => validUpdateDelta(delta, bytes, versionCode));
}

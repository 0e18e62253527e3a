import { buildSettings } from '../../app/base/build-settings.ts';
import { type JsonObject, objectMap } from '../../app/base/json.ts';
import { appPackage, packagePatch, sha256 } from '../media/app-package.ts';
import type { Settings } from './settings.ts';

const setting = 'release.newest';
const usualBytes = 60_000_000;
/** Before anything is published nobody fetches a package, so its size costs no time. */
const firstBytes = 100_000;
/** Patches are made from so many versions before the newest. */
const patchedVersions = 3;

interface File {
  readonly version: number;
  readonly bytes: Buffer;
  readonly sha256: string;
}

/** The packages of the application that the shop hands out. At first there is only the version that everybody has. */
export class Releases {
  private readonly _settings: Settings;
  /** Held weakly: a package is large and quickly made again, so it lives while somebody reads it. */
  private readonly _files = new Map<string, WeakRef<File>>();
  private _manifest: { readonly release: string; readonly document: JsonObject } | undefined;

  constructor(settings: Settings) {
    this._settings = settings;
  }

  get newest(): number {
    return Number(objectMap(this._settings.get(setting)).version ?? 1);
  }

  get packageBytes(): number {
    return Number(objectMap(this._settings.get(setting)).bytes ?? firstBytes);
  }

  publish(version: number, bytes = usualBytes): void {
    this._settings.set(setting, { version, bytes });
  }

  /** The package of any version until the newest. */
  package(version: number): File {
    const { packageBytes } = this;
    return this._file(`${version} ${packageBytes}`, version, () => appPackage(version, packageBytes));
  }

  /** The package as it lies on the phones that have this version; nothing before there is one that could follow it. */
  installed(version: number): Uint8Array | undefined {
    return this.newest > version ? this.package(version).bytes : undefined;
  }

  patch(from: number, version = this.newest): File {
    return this._file(`${from} ${version} ${this.packageBytes}`, version, () =>
      packagePatch(this.package(from), this.package(version)),
    );
  }

  /** The document that announces the newest version. Many ask for it, and it needs every package: it is kept. */
  get manifest(): JsonObject {
    const release = `${this.newest} ${this.packageBytes}`;
    if (this._manifest?.release !== release) this._manifest = { release, document: this._announce() };
    return this._manifest.document;
  }

  private _announce(): JsonObject {
    const { newest } = this;
    const { bytes, sha256 } = this.package(newest);
    const place = `https://${buildSettings.storeHost}/apps/zelvora`;
    const older = Array.from(
      { length: Math.min(patchedVersions, newest - 1) },
      (_, step) => newest - 1 - step,
    );
    return {
      package: buildSettings.applicationId,
      version_code: newest,
      version_name: `0.${newest}.0`,
      min_sdk: 26,
      bytes: bytes.length,
      sha256,
      apk_url: `${place}/zelvora-${newest}.apk`,
      deltas: older.map((from) => {
        const patch = this.patch(from);
        return {
          algorithm: 'zelvora-copy-v1+gzip',
          from_version_code: from,
          from_sha256: this.package(from).sha256,
          sha256: patch.sha256,
          bytes: patch.bytes.length,
          url: `${place}/zelvora-${from}-${newest}.zvl.gz`,
        };
      }),
      release_notes: {
        schema_version: 1,
        locale: 'fa-IR',
        highlights: [
          { kind: 'feature', text: 'برنامه خودش را تازه می‌کند و فقط بخش‌های تغییرکرده را دریافت می‌کند.' },
          { kind: 'improvement', text: 'فهرست کالاها روان‌تر پیمایش می‌شود.' },
          { kind: 'fix', text: 'ادامهٔ دریافت فایل پس از قطع اینترنت درست شد.' },
        ],
      },
    };
  }

  private _file(name: string, version: number, make: () => Buffer): File {
    const known = this._files.get(name)?.deref();
    if (known) return known;
    const bytes = make();
    const file = { version, bytes, sha256: sha256(bytes) };
    this._files.set(name, new WeakRef(file));
    return file;
  }
}

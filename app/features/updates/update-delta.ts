import { isDigest } from '../../base/digest.ts';
import { isInteger, isJsonObject, type JsonObject } from '../../base/json.ts';
import { Uri } from '../../base/uri.ts';
import { trustedUpdateUri } from './update-addresses.ts';

const algorithm = 'zelvora-copy-v1+gzip';
const mostDeltas = 16;

/** No package and no patch is larger. */
export const largestPackage = 268_435_456;

/** A patch that makes a release out of one older package. */
export class UpdateDelta {
  readonly fromVersionCode: number;
  /** Digest of the package that it is made for. */
  readonly fromSha256: string;
  /** Digest of the patch itself. */
  readonly sha256: string;
  readonly bytes: number;
  readonly url: string;

  constructor(delta: Omit<UpdateDelta, 'toJson'>) {
    this.fromVersionCode = delta.fromVersionCode;
    this.fromSha256 = delta.fromSha256;
    this.sha256 = delta.sha256;
    this.bytes = delta.bytes;
    this.url = delta.url;
  }

  toJson(): JsonObject {
    return {
      algorithm,
      from_version_code: this.fromVersionCode,
      from_sha256: this.fromSha256,
      url: this.url,
      sha256: this.sha256,
      bytes: this.bytes,
    };
  }
}

/** Whether a patch can be meant for a package of this size and version. */
export function validUpdateDelta(delta: UpdateDelta, packageBytes: number, versionCode: number): boolean {
  return (
    trustedUpdateUri(delta.url) &&
    delta.fromVersionCode > 0 &&
    delta.fromVersionCode < versionCode &&
    delta.bytes > 0 &&
    delta.bytes < packageBytes &&
    delta.bytes <= largestPackage &&
    isDigest(delta.sha256) &&
    isDigest(delta.fromSha256)
  );
}

/** The patches of a release that can be used; whatever else is in the list is left out. */
export function parseUpdateDeltas(
  value: unknown,
  packageBytes: number,
  versionCode: number,
): readonly UpdateDelta[] {
  if (!Array.isArray(value) || value.length > mostDeltas) return [];
  return value.flatMap((entry: unknown) => {
    const delta = readDelta(entry);
    return delta && validUpdateDelta(delta, packageBytes, versionCode) ? [delta] : [];
  });
}

function readDelta(entry: unknown): UpdateDelta | undefined {
  if (!isJsonObject(entry) || entry.algorithm !== algorithm) return undefined;
  const { from_version_code: fromVersionCode, from_sha256: fromSha256, sha256, bytes } = entry;
  const url = typeof entry.url === 'string' ? Uri.parse(entry.url)?.toString() : undefined;
  if (!isInteger(fromVersionCode) || !isInteger(bytes) || url === undefined) return undefined;
  if (typeof fromSha256 !== 'string' || typeof sha256 !== 'string') return undefined;
  return new UpdateDelta({
    fromVersionCode,
    fromSha256: fromSha256.toLowerCase(),
    sha256: sha256.toLowerCase(),
    bytes,
    url,
  });
}

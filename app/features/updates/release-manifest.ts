import { isDigest } from '../../base/digest.ts';
import { FormatError } from '../../base/errors.ts';
import { isInteger, type JsonObject, textForm } from '../../base/json.ts';
import { Uri } from '../../base/uri.ts';
import type { UpdateCandidate } from './background-update-status.ts';
import type { ReleaseNotes } from './release-notes.ts';
import { isShop } from './update-addresses.ts';
import { largestPackage, parseUpdateDeltas } from './update-delta.ts';

/** In bytes. */
export const longestManifest = 32_768;

/** The release that a manifest announces; nothing when the installed version, as the phone describes it, is not older. */
export function readReleaseManifest(
  manifest: JsonObject,
  releaseNotes: ReleaseNotes | undefined,
  installed: JsonObject,
): UpdateCandidate | undefined {
  const { version_code: versionCode, min_sdk: minSdk, bytes } = manifest;
  const address = requireTrusted(textForm(manifest.apk_url));
  const sha256 = textForm(manifest.sha256).toLowerCase();
  if (
    manifest.package !== installed.packageName ||
    !isInteger(versionCode) ||
    versionCode <= 0 ||
    !isInteger(minSdk) ||
    minSdk <= 0 ||
    !isInteger(bytes) ||
    bytes < 1 ||
    bytes > largestPackage ||
    !isDigest(sha256) ||
    !address.path.endsWith('.apk')
  )
    throw new FormatError('Invalid release manifest');
  if (wholeNumber(installed.versionCode, 1) >= versionCode) return undefined;
  if (wholeNumber(installed.sdkInt, 0) < minSdk)
    throw new FormatError('This update needs a newer Android version');
  return {
    versionCode,
    versionName: textForm(manifest.version_name, String(versionCode)),
    minSdk,
    bytes,
    sha256,
    apkUrl: address.toString(),
    deltas: parseUpdateDeltas(manifest.deltas, bytes, versionCode),
    releaseNotes,
  };
}

/** The address when updates may come from it. */
export function requireTrusted(address: string): Uri {
  const uri = Uri.parse(address);
  if (!uri || !isShop(uri) || uri.fragment) throw new FormatError('Untrusted update host');
  return uri;
}

function wholeNumber(value: unknown, unknown: number): number {
  if (value === undefined || value === null) return unknown;
  if (!isInteger(value)) throw new TypeError('The phone tells no whole number');
  return value;
}

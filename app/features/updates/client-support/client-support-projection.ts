import { buildSettings } from '../../../base/build-settings.ts';
import { isOneOf } from '../../../base/is-one-of.ts';
import { isJsonObject } from '../../../base/json.ts';
import type { UpdateCandidate } from '../background-update-status.ts';
import { isVersionCode } from '../installed-app-version.ts';

const statuses = {
  supported: 'supported',
  update_available: 'updateAvailable',
  unsupported_version: 'unsupportedVersion',
  unknown: 'unknown',
} as const;

export type ClientSupportStatus = (typeof statuses)[keyof typeof statuses];

/** Whether the shop answers for builds of this kind. */
export const hasClientSupport = isOneOf(buildSettings.flavour, 'direct', 'bazaar', 'myket');

/** Whether the shop supports the installed version: its answer, validated as a whole. */
export class ClientSupportProjection {
  readonly distribution: string = buildSettings.flavour;
  readonly installedVersionCode: number;
  readonly latestVersionCode: number | undefined;
  readonly minimumSupportedVersionCode: number | undefined;
  readonly status: ClientSupportStatus;
  /** When the answer came, in milliseconds since 1970. */
  readonly checkedAt: number;

  private constructor(
    status: ClientSupportStatus,
    versions: { installed: number; latest: number | null; minimum: number | null },
    checkedAt: number,
  ) {
    this.status = status;
    this.installedVersionCode = versions.installed;
    this.latestVersionCode = versions.latest ?? undefined;
    this.minimumSupportedVersionCode = versions.minimum ?? undefined;
    this.checkedAt = checkedAt;
  }

  static parse(value: unknown, installed: number, now: number): ClientSupportProjection | undefined {
    if (!hasClientSupport || !isVersionCode(installed) || !isJsonObject(value)) return undefined;
    const {
      schema,
      distribution,
      installed_version_code: asked,
      latest_version_code: latest,
      minimum_supported_version_code: minimum,
      status: word,
      update_source: source,
      ...others
    } = value;
    if (Object.keys(others).length > 0) return undefined;
    if (schema !== 1 || distribution !== buildSettings.flavour || asked !== installed) return undefined;
    if (!isVersionOrNull(latest) || !isVersionOrNull(minimum)) return undefined;
    if (typeof word !== 'string' || !Object.hasOwn(statuses, word)) return undefined;
    const status = statuses[word as keyof typeof statuses];
    if (source !== (status === 'unknown' ? null : 'direct')) return undefined;
    if (!agrees(status, installed, latest, minimum)) return undefined;
    return new ClientSupportProjection(status, { installed, latest, minimum }, now);
  }

  /**
   * The shop and the phone's update service agree on the one package that ends the lock, and the service
   * has looked after the shop answered.
   */
  matchesDirectOffer(
    candidate: UpdateCandidate | undefined,
    checkedAt: number | undefined,
    latest: UpdateCandidate | undefined,
  ): boolean {
    if (this.status !== 'unsupportedVersion' || !candidate || !latest) return false;
    return (
      latest.versionCode === this.latestVersionCode &&
      latest.sha256 === candidate.sha256 &&
      checkedAt !== undefined &&
      checkedAt >= this.checkedAt &&
      candidate.versionCode === this.latestVersionCode &&
      candidate.versionCode >= (this.minimumSupportedVersionCode ?? 0)
    );
  }
}

function isVersionOrNull(value: unknown): value is number | null {
  return value === null || isVersionCode(value);
}

/** Whether the versions are such that the shop can mean its verdict. */
function agrees(
  status: ClientSupportStatus,
  installed: number,
  latest: number | null,
  minimum: number | null,
): boolean {
  if (status === 'unknown') return latest === null && minimum === null;
  if (latest === null || (minimum !== null && latest < minimum)) return false;
  switch (status) {
    case 'supported':
      return installed >= latest;
    case 'updateAvailable':
      return installed < latest && installed >= (minimum ?? 0);
    case 'unsupportedVersion':
      return minimum !== null && installed < minimum;
  }
}

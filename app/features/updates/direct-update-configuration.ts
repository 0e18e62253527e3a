import { buildSettings } from '../../base/build-settings.ts';
import { parseTrustedManifestUri } from './update-addresses.ts';

/** Where the application finds its own updates. */
export class DirectUpdateConfiguration {
  /** Where the shop announces releases when it names no other place. */
  static readonly canonicalManifest = `https://${buildSettings.storeHost}/app-api/release/manifest`;

  /** The address of the release manifest; none where the application does not update itself. */
  readonly manifest: string | undefined;

  constructor(manifest?: string) {
    this.manifest = manifest;
  }

  static resolve({
    directUpdates,
    bootstrapKnown,
    endpoint,
    selfUpdate,
  }: {
    /** The distribution allows direct updates. */
    directUpdates: boolean;
    bootstrapKnown: boolean;
    endpoint: string | undefined;
    selfUpdate: boolean;
  }): DirectUpdateConfiguration {
    if (!directUpdates) return new DirectUpdateConfiguration();
    if (!bootstrapKnown) return new DirectUpdateConfiguration(DirectUpdateConfiguration.canonicalManifest);
    // A place that is not to be trusted switches updates off; it is never replaced by the usual one.
    return new DirectUpdateConfiguration(selfUpdate ? parseTrustedManifestUri(endpoint) : undefined);
  }
}

import type { Preferences } from '../../../platform/platform.ts';
import type { BackgroundUpdateController } from '../background-update-controller.ts';

/** Offers a new release to whoever uses the store, beside which it stands. It never offers one: @notAvailable */
export function DirectUpdateOffer(_: {
  enabled: boolean;
  preferences: Preferences;
  controller: BackgroundUpdateController;
  /** Opens the update page, which begins to download the package with this digest. */
  onDownload: (sha256: string) => Promise<void>;
}) {
  return null;
}

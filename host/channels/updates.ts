import { objectMap } from '../../app/base/json.ts';
import type { Host } from '../host.ts';

/** The phone's update service, as the application gives it orders. */
export function updates({ channels, updates }: Host): void {
  const { conditions } = updates;
  channels.answer('zelvora/updates', {
    status: () => updates.status(),
    configure: (argument) => {
      const { manifest_url: manifest, enabled } = objectMap(argument);
      updates.configure(enabled === true && typeof manifest === 'string' ? manifest : null);
      return null;
    },
    check: async () => {
      await updates.check();
      return null;
    },
    checkIfStale: async () => {
      await updates.checkIfStale();
      return null;
    },
    start: (argument) => {
      const { candidate_sha256: digest, confirm_metered: confirmed } = objectMap(argument);
      updates.start(digest, confirmed === true);
      return null;
    },
    resume: (argument) => {
      const { candidate_sha256: digest, confirm_metered: confirmed } = objectMap(argument);
      updates.start(digest, confirmed === true);
      return null;
    },
    pause: () => {
      updates.pause();
      return null;
    },
    cancel: async (argument) => {
      await updates.cancel(objectMap(argument).candidate_sha256);
      return null;
    },
    adoptPrepared: async (argument) => {
      const { path, candidate } = objectMap(argument);
      await updates.adopt(path, candidate);
      return null;
    },
    installPrepared: async (argument) => {
      const {
        candidate_sha256: digest,
        version_code: version,
        allow_settings: settings,
      } = objectMap(argument);
      return { status: await updates.install(digest, version, settings === true) };
    },
    consumeOpenRequest: () => updates.consumeOpenRequest(),
    requestNotificationPermission: () => {
      conditions.notificationsAllowed = true;
      return null;
    },
    openNotificationSettings: () => {
      conditions.notificationsAllowed = true;
      return null;
    },
    // What the application fetches itself is nothing that this service must know.
    recordManualDownloadStarted: () => null,
    recordManualUpdateAttempt: () => null,
  });
}

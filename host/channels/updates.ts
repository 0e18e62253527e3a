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
    recordManualDownloadStarted: (argument) => {
      updates.recordManual('download_started', objectMap(argument).candidate_sha256);
      return null;
    },
    recordManualUpdateAttempt: (argument) => {
      updates.recordManual('update_attempted', objectMap(argument).candidate_sha256);
      return null;
    },

    configureTelemetry: (argument) => {
      const enabled = objectMap(argument).enabled === true;
      updates.journal.configure(enabled);
      return { schema_version: 1, enabled };
    },
    pendingTelemetry: (argument) => {
      const { limit, after_intent_id: after } = objectMap(argument);
      return updates.journal.pending(typeof after === 'string' ? after : undefined, Number(limit));
    },
    ackTelemetry: (argument) => {
      const { intent_id: id, payload_hash: hash } = objectMap(argument);
      return { acknowledged: updates.journal.acknowledge(id, hash) };
    },
    recordUsableLaunch: () => {
      updates.recordUsableLaunch();
      return null;
    },
    recordOfferDisplayed: (argument) => {
      updates.recordManual('offer_displayed', objectMap(argument).candidate_sha256);
      return null;
    },
  });
}

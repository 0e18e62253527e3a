/*
 * Passes the page's orders on one channel to the phone's update service, which holds all the
 * state; here the fields are only unpacked and some of them narrowed. Consents count only as a
 * literal true, so a missing field or a text such as "true" means no. Handlers that await answer
 * after the service is done, the others as soon as the order is given.
 */
import type { Host } from '../host.ts';

/** The phone's update service, as the application gives it orders. */
export function updates({ channels, updates }: Host) {
  // The two notification handlers below write into this object of the service, so that it meets
  // the new permission itself.
  const { conditions } = updates;
  return channels.answer('zelvora/updates', {
    status: () => updates.status(),
    configure: (argument) => {
      // An address counts only together with enabled. With enabled false or missing the service is
      // configured with null, even if an address came along.
      const { manifest_url: manifest, enabled } = argument ?? {};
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
      const { candidate_sha256: digest, confirm_metered: confirmed } = argument ?? {};
      updates.start(digest, confirmed === true);
      return null;
    },
    // The same call as start, so the consent to a metered connection has to come again with each
    // resume.
    resume: (argument) => {
      const { candidate_sha256: digest, confirm_metered: confirmed } = argument ?? {};
      updates.start(digest, confirmed === true);
      return null;
    },
    pause: () => {
      updates.pause();
      return null;
    },
    cancel: async (argument) => {
      await updates.cancel(argument?.candidate_sha256);
      return null;
    },
    adoptPrepared: async (argument) => {
      const { path, candidate } = argument ?? {};
      await updates.adopt(path, candidate);
      return null;
    },
    installPrepared: async (argument) => {
      const { candidate_sha256: digest, version_code: version, allow_settings: settings } = argument ?? {};
      return { status: await updates.install(digest, version, settings === true) };
    },
    consumeOpenRequest: () => updates.consumeOpenRequest(),
    // Nobody is asked: the permission is there at once, just as after openNotificationSettings.
    requestNotificationPermission: () => {
      conditions.notificationsAllowed = true;
      return null;
    },
    openNotificationSettings: () => {
      conditions.notificationsAllowed = true;
      return null;
    },
    recordManualDownloadStarted: (argument) => {
      updates.recordManual('download_started', argument?.candidate_sha256);
      return null;
    },
    recordManualUpdateAttempt: (argument) => {
      updates.recordManual('update_attempted', argument?.candidate_sha256);
      return null;
    },

    // The answer repeats the value that was applied, not the one that was sent: an enabled of 1 is
    // answered with false.
    configureTelemetry: (argument) => {
      const enabled = argument?.enabled === true;
      updates.journal.configure(enabled);
      return { schema_version: 1, enabled };
    },
    // A cursor that is no string becomes undefined, and the limit is made a number, so "20" asks
    // for 20.
    pendingTelemetry: (argument) => {
      const { limit, after_intent_id: after } = argument ?? {};
      return updates.journal.pending(typeof after === 'string' ? after : undefined, Number(limit));
    },
    // Id and hash go to the journal together, and its verdict is the answer.
    ackTelemetry: (argument) => {
      const { intent_id: id, payload_hash: hash } = argument ?? {};
      return { acknowledged: updates.journal.acknowledge(id, hash) };
    },
    recordUsableLaunch: () => {
      updates.recordUsableLaunch();
      return null;
    },
    recordOfferDisplayed: (argument) => {
      updates.recordManual('offer_displayed', argument?.candidate_sha256);
      return null;
    },
  });
}

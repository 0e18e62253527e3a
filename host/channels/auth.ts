import type { Host } from '../host.ts';

/** Codes from text messages: they come from the developer's commands, as events of "zelvora/otp". */
export function auth({ channels }: Host) {
  return channels.answer('zelvora/auth', {
    startSmsRetriever: () => true,
    startSmsConsent: () => false,
    stopSmsConsent: () => null,
  });
}

import type { Host } from '../host.ts';

/** There is no push service here. */
export function push({ channels }: Host): void {
  const unavailable = { available: false, requested: false, retiring: false };
  channels.answer('zelvora/push', {
    initializeGate: () => ({ contract: 1, available: false }),
    clearBinding: () => null,
    storyStatus: () => ({ topic: 'zelvora_stories', ...unavailable, active: false, channel_enabled: false }),
    releaseStatus: () => ({ topic: 'zelvora_direct_releases', ...unavailable }),
  });
}

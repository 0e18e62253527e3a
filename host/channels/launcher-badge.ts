import type { Host } from '../host.ts';

const lastsMs = 90_000;

/** The test of the badge on the application's icon. This host has no home screen: it only keeps the time. */
export function launcherBadge({ channels, phone }: Host) {
  let endsAt = 0;
  const status = () => phone.badgeObstacle ?? (Date.now() < endsAt ? 'active' : 'idle');
  return channels.answer('zelvora/push', {
    badgeDemoStart: () => {
      if (phone.badgeObstacle === null) endsAt = Date.now() + lastsMs;
      return status();
    },
    badgeDemoStatus: status,
    badgeDemoStop: () => {
      endsAt = 0;
      return status();
    },
  });
}

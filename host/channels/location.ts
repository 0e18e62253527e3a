import { HostError } from '../../app/platform/platform.ts';
import type { Host } from '../host.ts';

/** As long as a phone takes that has been outside lately. */
const findingTime = 700;

/** Where the phone is: at the place that the developer's commands have put it. */
export function location({ channels, phone }: Host) {
  let cancel: (() => void) | undefined;
  return channels.answer('zelvora/location', {
    currentPosition: async () => {
      cancel?.();
      const isCancelled = await new Promise<boolean>((resolve) => {
        const timer = setTimeout(() => resolve(false), findingTime);
        cancel = () => {
          clearTimeout(timer);
          resolve(true);
        };
      });
      if (isCancelled) throw new HostError('cancelled');
      if (typeof phone.position === 'string') throw new HostError(phone.position);
      return phone.position;
    },
    cancel: () => {
      cancel?.();
      return null;
    },
  });
}

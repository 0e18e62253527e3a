import { ChangeNotifier } from '../base/change-notifier.ts';
import type { Clock } from '../base/clock.ts';
import type { Platform } from '../platform/platform.ts';

/** Downloads of product files. Not available yet. */
export class TransferManager extends ChangeNotifier {
  constructor(_platform: Platform, _clock: Clock) {
    super();
  }

  async initialize(): Promise<void> {}
}

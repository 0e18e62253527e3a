import type { ZvHaptic } from '../../design/haptic.ts';
import { HostError, NoHandlerError, type Platform } from '../../platform/platform.ts';
import type { ShopperPreferences } from './shopper-preferences.ts';

interface Surroundings {
  readonly platform: Pick<Platform, 'channels' | 'device'>;
  readonly settings: Pick<ShopperPreferences, 'hapticsEnabled' | 'audioEnabled'>;
}

const strengths = { select: 'selection', add: 'light', remove: 'medium', favorite: 'heavy' } as const;

/** Haptic and sound feedback for touches, as far as the shopper wants it. */
export class InteractionFeedback {
  private readonly _hub: Surroundings;

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  play(cue: ZvHaptic = 'select'): void {
    const { platform, settings } = this._hub;
    if (settings.hapticsEnabled) void this._playHaptic(cue);
    if (settings.audioEnabled) platform.device.clickSound();
  }

  /** The phone's own cue, or a plain one where it has none. A phone that refuses stays still. */
  private async _playHaptic(cue: ZvHaptic): Promise<void> {
    const { channels, device } = this._hub.platform;
    try {
      const isPlayed = await channels.invoke('zelvora/platform', 'interactionFeedback', { kind: cue });
      if (isPlayed === true) return;
    } catch (error) {
      if (error instanceof HostError) return;
      if (!(error instanceof NoHandlerError)) throw error;
    }
    device.haptic(strengths[cue]);
  }
}

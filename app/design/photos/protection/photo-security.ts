import { type Clock, systemClock } from '../../../base/clock.ts';
import { within } from '../../../base/time-limit.ts';
import type { Channels } from '../../../platform/platform.ts';

const channel = 'zelvora/product-photo-security';
const answerLimitMs = 5000;

/** Screen capture protection: the phone keeps the window from being captured while any caller holds a token for it. */
export class PhotoSecurity {
  private readonly _channels: Pick<Channels, 'invoke'>;
  private readonly _clock: Clock;
  private readonly _asked = new Set<Promise<unknown>>();
  private readonly _protected = new Set<string>();

  constructor(channels: Pick<Channels, 'invoke'>, clock: Clock = systemClock) {
    this._channels = channels;
    this._clock = clock;
  }

  /** The window is protected for somebody, and stays so until the phone has answered whoever asks now. */
  get isProtecting(): boolean {
    return this._protected.size > 0;
  }

  /** True once the window is protected for this token; a phone that says nothing protects nothing. */
  async acquire(token: string): Promise<boolean> {
    this._protected.delete(token);
    const answer = this._invoke('acquire', token);
    this._asked.add(answer);
    const isProtected = (await answer) === true;
    this._asked.delete(answer);
    if (isProtected) this._protected.add(token);
    return isProtected;
  }

  async release(token: string): Promise<void> {
    await Promise.all(this._asked);
    this._protected.delete(token);
    await this._invoke('release', token);
  }

  private async _invoke(method: 'acquire' | 'release', token: string): Promise<unknown> {
    try {
      const answer = this._channels.invoke(channel, method, token);
      return await within(this._clock, answerLimitMs, answer, 'The phone does not answer');
    } catch {
      return false; // no answer is no protection
    }
  }
}

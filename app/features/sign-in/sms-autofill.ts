import { askPhone } from '../../platform/ask-phone.ts';
import type { Channels, HostValue } from '../../platform/platform.ts';

export type SmsAutofillMode = 'retriever' | 'consent' | 'webOtp' | 'manual';

const channel = 'zelvora/auth';

/** Lets the phone watch for the message with a sign-in code. */
export class SmsAutofill {
  private readonly _channels: Channels;

  constructor(channels: Channels) {
    this._channels = channels;
  }

  /** Starts the way that needs no consent when it is wanted, else the one that asks, else none. */
  async start(retriever: boolean): Promise<SmsAutofillMode> {
    if (retriever && (await this._start('startSmsRetriever'))) return 'retriever';
    return (await this._start('startSmsConsent')) ? 'consent' : 'manual';
  }

  stop(): void {
    this._channels.invoke(channel, 'stopSmsConsent').catch(() => undefined); // nothing to stop, then
  }

  /** Calls the listener with every code that arrives. Returns the function that ends this. */
  codes(listener: (code: string) => void): () => void {
    return this._channels.listen('zelvora/otp', (event: HostValue) => {
      if (typeof event === 'string') listener(event);
    });
  }

  private async _start(method: 'startSmsRetriever' | 'startSmsConsent'): Promise<boolean> {
    return (await askPhone(this._channels, channel, method, { codeLength: 6 })) === true;
  }
}

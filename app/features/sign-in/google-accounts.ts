import { objectMap } from '../../base/json.ts';
import type { Channels } from '../../platform/platform.ts';

const channel = 'zelvora/google_accounts';

/** The Google accounts of the phone. Its failures are a `HostError`: "canceled" when the shopper chose none. */
export class GoogleAccounts {
  private readonly _channels: Channels;

  constructor(channels: Channels) {
    this._channels = channels;
  }

  /** Once, before anybody chooses: for which shop the proofs are. */
  async initialize(serverClientId: string): Promise<void> {
    await this._channels.invoke(channel, 'initialize', { serverClientId });
  }

  /** Lets the shopper choose an account, and gives the proof (ID token) of it, if there is one. */
  async authenticate(): Promise<string | undefined> {
    const { idToken } = objectMap(await this._channels.invoke(channel, 'authenticate'));
    return typeof idToken === 'string' && idToken !== '' ? idToken : undefined;
  }

  /** The next time the shopper is asked again. */
  async signOut(): Promise<void> {
    await this._channels.invoke(channel, 'signOut');
  }
}

/*
 * Sends checks and installations to the phone under a fresh request id and passes the answers on
 * unexamined. `_operation` holds the open request: it is set before the call and cleared by its
 * end or by `cancel`, which uses the id to name what is to stop.
 */
import { StateError } from '../../base/errors.ts';
import { requestUuid } from '../../base/uuid.ts';
import type { Channels, HostValue } from '../../platform/platform.ts';
import type { InstallerMarket } from './distribution-policy.ts';

const channel = 'zelvora/platform';

/** Channel to the application markets on this phone; it carries one request at a time. */
export class MethodChannelMarketUpdateGateway {
  private readonly _channels: Channels;
  private _operation: { readonly market: InstallerMarket; readonly requestId: string } | undefined;

  constructor(channels: Channels) {
    this._channels = channels;
  }

  check(market: InstallerMarket): Promise<HostValue> {
    return this._invoke('checkMarketplaceUpdate', market);
  }

  install(market: InstallerMarket): Promise<HostValue> {
    return this._invoke('installMarketplaceUpdate', market);
  }

  async cancel(market: InstallerMarket): Promise<void> {
    const operation = this._operation;
    if (operation?.market !== market) return;
    // Cleared before the phone is told, so a new request need not wait for the cancellation to be
    // answered.
    this._operation = undefined;
    const { requestId } = operation;
    await this._channels.invoke(channel, 'cancelMarketplaceUpdate', { market, request_id: requestId });
  }

  private async _invoke(
    method: 'checkMarketplaceUpdate' | 'installMarketplaceUpdate',
    market: InstallerMarket,
  ): Promise<HostValue> {
    if (this._operation) throw new StateError('market_request_in_flight');
    const operation = { market, requestId: requestUuid() };
    this._operation = operation;
    try {
      // The `await` keeps the request registered until the answer is there; without it `finally`
      // would run at once.
      return await this._channels.invoke(channel, method, { market, request_id: operation.requestId });
    } finally {
      // A cancelled request may end after the next one has begun, and must not clear that one's
      // entry.
      if (this._operation === operation) this._operation = undefined;
    }
  }
}

/*
 * Offers a store installation its way to a newer version. A policy that names the requested market
 * gets the panel that asks that market; otherwise the markets of the policy are listed, and a
 * press opens the application's page there through the platform channel. An unverified policy or
 * another distribution draws nothing.
 */
import { useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { systemClock } from '../../../base/clock.ts';
import { isJsonObject } from '../../../base/json.ts';
import { within } from '../../../base/time-limit.ts';
import { ZvSpinner } from '../../../design/loading.tsx';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import type { Channels } from '../../../platform/platform.ts';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { ListTile } from '../../../toolkit/controls/list-tile.tsx';
import type { DistributionPolicy, InstallerMarket } from '../distribution-policy.ts';
import { marketNames } from './market-update-text.ts';
import { StoreMarketUpdatePanel } from './store-market-update-panel.tsx';

/** Leads to the markets that may bring a newer version. */
export function StoreUpdateDestinations({ policy }: { policy: DistributionPolicy }) {
  const { channels } = useAppState().platform;
  const context = useViewContext();
  // The market being opened, or undefined. While it is set, the rows are all disabled and this one
  // shows the spinner.
  const [opening, setOpening] = useState<InstallerMarket>();
  // The returns stand after the hooks because React needs the same hooks in each drawing.
  if (!policy.verified || policy.distribution !== 'store') return null;
  if (policy.requestedMarket) return <StoreMarketUpdatePanel market={policy.requestedMarket} enabled />;
  const open = async (market: InstallerMarket) => {
    // A second press while a market opens is dropped.
    if (opening) return;
    setOpening(market);
    const isOpen = await openListing(channels, market);
    // The shopper may have left during the wait, and then neither the state nor a toast is wanted.
    if (!context.mounted) return;
    setOpening(undefined);
    if (!isOpen) ZvToast.show(context, 'باز کردن فروشگاه ممکن نشد. دوباره تلاش کنید.', { kind: 'warning' });
  };
  return (
    <Card>
      <ListTile
        title="به‌روزرسانی از فروشگاه"
        leading="storefront"
        subtitle={
          policy.installerMarket
            ? 'نسخهٔ برنامه را در فروشگاه بررسی کنید.'
            : 'فروشگاه مورد نظر را انتخاب کنید.'
        }
      />
      {policy.updateMarkets.map((market) => (
        <ListTile
          key={market}
          title={`باز کردن ${marketNames[market]}`}
          trailing={opening === market ? <ZvSpinner size={20} /> : <Icon name="open_in_new" />}
          disabled={opening !== undefined}
          onPress={() => void open(market)}
        />
      ))}
    </Card>
  );
}

/**
 * Does not throw: a refusal, an error and a late answer all become false, so `open` always gets to
 * clear `opening`.
 */
async function openListing(channels: Channels, market: InstallerMarket): Promise<boolean> {
  try {
    const request = channels.invoke('zelvora/platform', 'openStoreListing', { market });
    // Without the limit, a call that is never answered would leave the rows disabled.
    const answer = await within(systemClock, 8000, request, 'The market does not open');
    // Only exactly `{ opened: true }` is a yes; `{ opened: true, more: 1 }` has two keys and gives
    // false.
    return isJsonObject(answer) && Object.keys(answer).length === 1 && answer.opened === true;
  } catch {
    return false; // whatever went wrong, the shopper is told the same
  }
}

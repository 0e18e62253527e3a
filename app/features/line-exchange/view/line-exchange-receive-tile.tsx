/*
 * Draws a card that starts receiving a list, and draws nothing while the store is blocked, the
 * account is suspended or exchanging is not allowed. Each condition is watched through a hook of
 * its own, so the card follows a change in one of them.
 */
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { usePageContext } from '../../../app-state/use-page-context.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { ListTile } from '../../../toolkit/controls/list-tile.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { mayExchange } from '../exchange-permission.ts';
import { receiveLineExchange } from './product-line-exchange.tsx';

/** Leads to where a list from another phone is received. */
export function LineExchangeReceiveTile() {
  const hub = useAppState();
  const context = usePageContext();
  const { clientSupport } = hub;
  const isBlocked = useListenable(clientSupport, ({ blocksStore }) => blocksStore);
  const isAllowed = useHub(({ auth }) => mayExchange(auth));
  const isSuspended = useListenable(hub.auth, ({ accountSuspension }) => accountSuspension !== undefined);
  // Stands below the hooks because React needs them called in the same order on each drawing.
  if (!isAllowed || isBlocked || isSuspended) return null;
  return (
    <Card>
      <ListTile
        title="دریافت فهرست از دستگاه دیگر"
        leading="devices"
        trailing={<Icon name="chevron_right" />}
        onPress={() => void receiveLineExchange(context, hub)}
      />
    </Card>
  );
}

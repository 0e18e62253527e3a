import { useEffect } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { intValue } from '../../../base/json.ts';
import { usePlace } from '../../../toolkit/pages/place.tsx';
import type { Order } from '../order.ts';

/** For the pages on which the shopper orders and pays: what happens to that order is not told over them. */
export function useOrderPage(order: Order | undefined): void {
  const { ordersInSight } = useAppState();
  const orderId = intValue(order?.id);
  const isSeen = usePlace(({ offstage }) => !offstage);
  useEffect(
    () => (isSeen && orderId > 0 ? ordersInSight.show(orderId) : undefined),
    [ordersInSight, isSeen, orderId],
  );
}

import { useEffect, useEffectEvent, useRef } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { intValue } from '../../../base/json.ts';
import { usePlace } from '../../../toolkit/pages/place.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { Order } from '../order.ts';

/**
 * For a page about an order: what happens to the order is not told over the page, which reads it again by itself,
 * also when the shopper comes back to it.
 */
export function useOrderPage(order: Order | undefined, readAgain: () => void): void {
  const { auth, ordersInSight } = useAppState();
  const orderId = intValue(order?.id);
  const isSeen = usePlace(({ offstage }) => !offstage);
  const revision = useListenable(auth, ({ accountRevision }) => accountRevision);
  const known = useRef(revision);
  const renew = useEffectEvent(readAgain);
  useEffect(
    () => (isSeen && orderId > 0 ? ordersInSight.show(orderId) : undefined),
    [ordersInSight, isSeen, orderId],
  );
  useEffect(() => {
    if (!isSeen || known.current === revision) return;
    known.current = revision;
    renew();
  }, [isSeen, revision]);
}

import { type MouseEvent, type ReactNode, useLayoutEffect, useRef } from 'react';
import type { CollectionSaveState } from '../../data/collections/collection-save-state.ts';
import { isSameSpot } from '../../toolkit/gestures/same-spot.ts';
import { Switcher } from '../switcher.tsx';
import styles from './cart-action-transition.module.css';
import { ZvCartSaveIndicator } from './cart-save-indicator.tsx';

/** So soon after a change, or after another such tap, a tap was meant for what lay there before. */
const nextTapMs = 300;

/** Lets the buy button and the quantity of a product give way to each other. */
export function ZvCartActionTransition({
  productId,
  inCart,
  saveState,
  children,
}: {
  /** A tile that is handed to another product changes at once. */
  productId: number;
  inCart: boolean;
  saveState: CollectionSaveState;
  /** The button or the quantity. */
  children: ReactNode;
}) {
  const shown = useRef({ productId, inCart, since: Number.NEGATIVE_INFINITY });
  useLayoutEffect(() => {
    const isSame = shown.current.productId === productId;
    const isSwitched = isSame && shown.current.inCart !== inCart;
    shown.current = { productId, inCart, since: isSwitched ? performance.now() : Number.NEGATIVE_INFINITY };
  }, [productId, inCart]);
  const lastTap = useRef<MouseEvent>(undefined);
  const ignoreNextTaps = (event: MouseEvent) => {
    const last = lastTap.current;
    // The press of a key has no place.
    const tap = event.detail > 0 ? event : undefined;
    lastTap.current = tap;
    // Aimed at what lies there now, as are those after it.
    if (last && tap && !isSameSpot(tap, last)) shown.current.since = Number.NEGATIVE_INFINITY;
    if (event.timeStamp >= shown.current.since + nextTapMs) return;
    event.stopPropagation();
    shown.current.since = Math.max(shown.current.since, event.timeStamp);
  };
  return ZvCartSaveIndicator({
    saveState,
    onClickCapture: ignoreNextTaps,
    children: (
      <Switcher id={inCart ? productId : 'buy'} of={productId} keepsFocus className={styles.stage}>
        {children}
      </Switcher>
    ),
  });
}

import { useLayoutEffect, useRef } from 'react';
import { usePlace } from '../../../toolkit/pages/place.tsx';
import styles from './first-cart-order-prompt.module.css';
import { offerPlace } from './offer-place.ts';

/** Where the offer of order notices comes up: below the lines of the cart, so that it moves none of them. */
export function OfferPlace() {
  const place = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    offerPlace.value = place.current ?? undefined;
    return () => {
      offerPlace.value = undefined;
    };
  }, []);
  const isSeen = usePlace(({ offstage }) => !offstage);
  // What a closed offer has left free is taken back while nobody looks.
  useLayoutEffect(() => {
    if (!isSeen) place.current?.style.removeProperty('min-block-size');
  }, [isSeen]);
  return <div ref={place} className={styles.place} />;
}

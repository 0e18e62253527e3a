/*
 * Shows the state object of the offline catalog as a card and sends the shopper's wish for a
 * download to the hub. The state object is made from the hub's repository and a clock, attached
 * after the first render, and listened to so that its notices draw the card anew. Stored counts
 * stay in place, only hidden, while they are checked.
 */
import { useEffect, useMemo } from 'react';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { type Clock, systemClock } from '../../../base/clock.ts';
import { persianDateTime, persianTime } from '../../../base/persian-dates.ts';
import { persianDecimal } from '../../../base/persian-decimal.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { OfflineCatalogState } from './offline-catalog-state.ts';
import styles from './offline-catalog-status.module.css';

/** A card that tells whether the shop's products can be seen offline, and lets the shopper fetch them. */
export function OfflineCatalogStatus({ clock = systemClock }: { clock?: Clock }) {
  const hub = useAppState();
  const { repository } = hub;
  // Must outlive a single render: a new object each time would be unattached again and lose what
  // it has read. Another repository or clock does call for a new one.
  const catalog = useMemo(() => new OfflineCatalogState(repository, clock), [repository, clock]);
  // `attach` returns its own undoing, which React runs when the card goes away or `catalog` is
  // replaced. Until the effect has run, the card says that it is checking.
  useEffect(() => catalog.attach(), [catalog]);
  useListenable(catalog);
  // Holds back only the button and the time of the next try; the message and the counts are shown
  // regardless.
  const isOffered = useHub((hub) => hub.capability('catalog'));
  // These are getters that work out their values from the replica and the clock at this moment, so
  // they have to be read again at each render.
  const { icon, message, stored, isChecking, action } = catalog;
  return (
    <Card className={styles.card} data-key="offline-catalog-status">
      <Icon name={icon} className={styles.icon ?? ''} />
      <div className={styles.texts}>
        <h2 className={styles.title}>فهرست آفلاین کالاها</h2>
        <p data-key="offline-catalog-outcome" role="status">
          {message}
        </p>
        {stored ? (
          // Keeps its place while it is looked at, so that nothing jumps.
          <div className={styles.stored} data-hidden={isChecking || undefined}>
            <p data-key="offline-catalog-counts">
              {persianDecimal(stored.products)} کالا · {persianDecimal(stored.models)} مدل
            </p>
            <p data-key="offline-catalog-saved">آخرین ذخیره: {persianDateTime(stored.savedAt)}</p>
          </div>
        ) : (
          !action && (
            <div className={styles.stored} data-hidden>
              <p>&nbsp;</p>
              <p>&nbsp;</p>
            </div>
          )
        )}
        {isOffered && action && 'possibleAt' in action && (
          <p data-key="offline-catalog-cooldown">زمان تلاش بعدی: {persianTime(action.possibleAt)}</p>
        )}
        {isOffered && action && 'label' in action && (
          <Button
            variant="text"
            icon="sync"
            className={styles.action}
            data-key="offline-catalog-retry"
            onClick={() => void hub.retryOfflineCatalog()}
          >
            {action.label}
          </Button>
        )}
      </div>
    </Card>
  );
}

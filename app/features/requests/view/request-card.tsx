/*
 * Draws a request as a card from an already parsed SentRequest, so no label or date is worked out
 * here. Status and day are left out when the request has none, and the bdi elements keep codes and
 * dates from being reordered by the Persian text around them.
 */
import { ZvStatusLabel } from '../../../design/status-label.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import type { SentRequest } from '../sent-request.ts';
import styles from './request-card.module.css';

/** One request: what it is about, its tracking code, and how far the shop has come with it. */
export function RequestCard({ request }: { request: SentRequest }) {
  // A missing status is '' but a missing day is undefined, hence the two different tests below.
  const { isBoard, title, code, status, day } = request;
  return (
    <Card className={styles.card}>
      <Icon name={isBoard ? 'layers' : 'inventory_2'} className={styles.icon} />
      <div className={styles.texts}>
        <h2 className={styles.title}>
          <bdi>{title}</bdi>
        </h2>
        <bdi dir="ltr" className={styles.code}>
          {code}
        </bdi>
        <div className={styles.foot}>
          {status !== '' && <ZvStatusLabel>{status}</ZvStatusLabel>}
          {day !== undefined && (
            <bdi dir="ltr" className={styles.date}>
              {day}
            </bdi>
          )}
        </div>
      </div>
    </Card>
  );
}

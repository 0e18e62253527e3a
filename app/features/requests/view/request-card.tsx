import { parseInstant } from '../../../base/instant.ts';
import { type JsonObject, type JsonValue, textForm } from '../../../base/json.ts';
import { ZvStatusLabel } from '../../../design/status-label.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import styles from './request-card.module.css';

const statusLabels: Readonly<Record<string, string>> = {
  new: 'ثبت شده',
  reviewing: 'در حال بررسی',
  quoted: 'اعلام قیمت',
  accepted: 'تأیید شده',
  completed: 'تکمیل شده',
  cancelled: 'لغو شده',
};

/** One request: what it is about, its tracking code, and how far the shop has come with it. */
export function RequestCard({ request }: { request: JsonObject }) {
  const { type, title, code, created_at: createdAt } = request;
  const isBoard = type === 'pcb';
  const date = dayOf(createdAt);
  const status = statusOf(request);
  return (
    <Card className={styles.card}>
      <Icon name={isBoard ? 'layers' : 'inventory_2'} className={styles.icon} />
      <div className={styles.texts}>
        <h2 className={styles.title}>
          <bdi>{textForm(title).trim() || (isBoard ? 'ساخت PCB' : 'تأمین قطعات')}</bdi>
        </h2>
        <bdi dir="ltr" className={styles.code}>
          {textForm(code)}
        </bdi>
        <div className={styles.foot}>
          {status !== '' && <ZvStatusLabel>{status}</ZvStatusLabel>}
          {date !== undefined && (
            <bdi dir="ltr" className={styles.date}>
              {date}
            </bdi>
          )}
        </div>
      </div>
    </Card>
  );
}

function statusOf({ status_label: label, status }: JsonObject): string {
  const name = textForm(status);
  return textForm(label ?? (Object.hasOwn(statusLabels, name) ? statusLabels[name] : name));
}

function dayOf(value: JsonValue | undefined): string | undefined {
  const time = parseInstant(value);
  if (time === undefined) return undefined;
  const date = new Date(time);
  const twoDigits = (number: number) => String(number).padStart(2, '0');
  return `${date.getFullYear()}/${twoDigits(date.getMonth() + 1)}/${twoDigits(date.getDate())}`;
}

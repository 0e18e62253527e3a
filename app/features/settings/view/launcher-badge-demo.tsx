/*
 * Shows a card from which the shopper runs the badge test, built on one LauncherBadgeState per
 * mounted component. The status last reported picks both the text and the single button, and a
 * press runs the method that belongs to that button.
 */
import { useEffect, useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { systemClock } from '../../../base/clock.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import { ListTile } from '../../../toolkit/controls/list-tile.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { type BadgeMethod, LauncherBadgeState } from '../launcher-badge-state.ts';
import styles from './launcher-badge-demo.module.css';

/**
 * Also the text for any status that has no message of its own.
 */
const idle =
  'مراحل یک سفارش آزمایشی را در اعلان ببینید. روی نماد برنامه عدد ۳ یا یک نقطه نمایش داده می‌شود. هیچ سفارشی ثبت نمی‌شود.';
const messages: ReadonlyMap<string, string> = new Map([
  ['permission', 'برای آزمایش، اجازهٔ اعلان برنامه را در تنظیمات اندروید روشن کنید.'],
  ['blocked', 'نمایش نشان را برای «آزمایش نشان برنامه» در تنظیمات اندروید روشن کنید.'],
  ['busy', 'اعلان دیگری فعال است. پس از رسیدگی به آن، دوباره بررسی کنید.'],
  ['error', 'بررسی نشان انجام نشد. دوباره تلاش کنید.'],
  [
    'active',
    'نشان را روی صفحهٔ اصلی ببینید. اعلان را باز کنید و «مرحلهٔ بعد» را بزنید. آزمایش پس از ۹۰ ثانیه پایان می‌یابد.',
  ],
]);

interface Way {
  readonly label: string;
  readonly icon: IconName;
  readonly method: BadgeMethod;
}
/**
 * Only these two statuses have an action of their own. With "permission", "blocked", "busy" or
 * "error" the button asks the phone again.
 */
const ways: ReadonlyMap<string, Way> = new Map([
  ['active', { label: 'پاک کردن نشان آزمایشی', icon: 'cancel', method: 'badgeDemoStop' }],
  ['idle', { label: 'آزمایش عدد ۳', icon: 'counter_3', method: 'badgeDemoStart' }],
]);
const again: Way = { label: 'بررسی دوباره', icon: 'refresh', method: 'badgeDemoStatus' };

/** Shows on the phone's home screen how notices of an order look there; nothing where the phone can't. */
export function LauncherBadgeDemo() {
  const { platform } = useAppState();
  // The initializer runs only for the first render, so later renders keep the same state and its
  // timer.
  const [state] = useState(() => new LauncherBadgeState(platform, systemClock));
  useEffect(() => {
    state.start();
    // Cancels the running timer and stops following the phone when the card goes away.
    return () => state.dispose();
  }, [state]);
  const { status, busy } = useListenable(state);
  // The status is undefined until the first answer, so the card doesn't appear only to vanish on a
  // phone that can't do it.
  if (status === undefined || status === 'unsupported') return null;
  const { label, icon, method } = ways.get(status) ?? again;
  return (
    <Card className={styles.card}>
      <ListTile
        leading="notifications_active"
        title="آزمایش نشان برنامه"
        subtitle={<span aria-live="polite">{messages.get(status) ?? idle}</span>}
      />
      <Button
        variant="tonal"
        icon={icon}
        className={styles.action}
        busy={busy}
        onClick={() => void state.run(method)}
      >
        {label}
      </Button>
    </Card>
  );
}

import type { ReactNode } from 'react';
import { persianDigits } from '../../../base/digits.ts';
import { classNames } from '../../../toolkit/class-names.ts';
import { Switcher } from '../../switcher.tsx';
import { ShrunkLine } from '../../text/shrunk.tsx';
import styles from './image-retry-countdown.module.css';

/** Tells in how many seconds something is tried again; `compact` leaves out the words before the number. */
export function ImageRetryCountdown({
  seconds,
  trailing,
  compact = false,
}: {
  seconds: number;
  trailing?: ReactNode;
  compact?: boolean;
}) {
  const digits = persianDigits(String(seconds));
  return (
    <div
      role="img"
      aria-label={`تلاش مجدد در ${digits} ثانیه`}
      className={classNames(styles.countdown, compact && styles.compact)}
      data-key="gallery-image-countdown"
    >
      {!compact && <span>تلاش مجدد در</span>}
      <ShrunkLine>
        <span dir="ltr" className={styles.slot}>
          {/* Keeps the place as wide as it will ever be. */}
          <span className={styles.widest}>۶۰</span>
          <Switcher id={seconds} className={styles.number}>
            <span>{digits}</span>
          </Switcher>
        </span>
        <span className={styles.unit}>ثانیه</span>
        {trailing}
      </ShrunkLine>
    </div>
  );
}

/** Three dots that light up one after another. */
export function GalleryWaitDots() {
  return (
    <span className={styles.dots} aria-hidden="true">
      <i />
      <i />
      <i />
    </span>
  );
}

/*
 * Shows a line with the number of viewers and an eye that blinks. LiveViewers checks the counts
 * and writes the texts; Eye decides by itself whether to move, from the device settings, the state
 * of its page and its own position on the screen. The blinking is left to the style sheet, which
 * gets a data attribute to go by.
 */
import { useEffect, useRef, useState } from 'react';
import { persianDecimal } from '../../base/persian-decimal.ts';
import type { ViewerCounts } from '../../data/viewer-counts.ts';
import { useDeviceSettings } from '../../toolkit/device.tsx';
import { tooltip } from '../../toolkit/overlays/tooltip.ts';
import { usePlace } from '../../toolkit/pages/place.tsx';
import styles from './live-viewers.module.css';

/** How many look at a product right now, when there are others. */
export function LiveViewers({ counts }: { counts: ViewerCounts | undefined }) {
  if (!counts) return null;
  const { total, webViewers, appViewers } = counts;
  // A total of 1 leaves nobody else to tell of. The parts must add up, as the detail names them
  // beside the total: 3 with 1 and 1 is dropped.
  if (total < 2 || webViewers < 0 || appViewers < 0 || total !== webViewers + appViewers) return null;
  const text = `${persianDecimal(total)} مشاهدهٔ همزمان`;
  const detail = `وب‌سایت ${persianDecimal(webViewers)}، برنامه ${persianDecimal(appViewers)}`;
  return (
    <p role="img" {...tooltip(detail)} aria-label={`${text}. ${detail}`} className={styles.viewers}>
      <Eye />
      <span>{text}</span>
    </p>
  );
}

/** Blinks now and then, while somebody can see it. */
function Eye() {
  const eye = useRef<SVGSVGElement>(null);
  const [isInView, setInView] = useState(false);
  const isStill = useDeviceSettings((settings) => settings.reducedMotion);
  const isShown = usePlace(
    ({ isCurrent, mayAnimate, applicationState }) =>
      isCurrent && mayAnimate && applicationState === 'resumed',
  );
  useEffect(() => {
    if (!eye.current) return;
    // One call may bring several entries for the same element, oldest first, so the last one tells
    // how things are now.
    const observer = new IntersectionObserver((entries) =>
      setInView(entries.at(-1)?.isIntersecting === true),
    );
    observer.observe(eye.current);
    return () => observer.disconnect();
  }, []);
  return (
    <svg
      ref={eye}
      viewBox="0 0 24 24"
      aria-hidden="true"
      className={styles.eye}
      data-blinking={(!isStill && isShown && isInView) || undefined}
    >
      <path d="M2 12C2 12 5.6 6 12 6C18.4 6 22 12 22 12C22 12 18.4 18 12 18C5.6 18 2 12 2 12Z" />
      <circle cx="12" cy="12" r="2.5" />
    </svg>
  );
}

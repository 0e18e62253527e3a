/*
 * Draws a linear progress bar and lays a filled span of the same share over it. Without a value
 * the bar gets none and the fill is left out. The stripes need an active transfer, a current page
 * that may animate and no wish for reduced motion.
 */
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import { useDeviceSettings } from '../../../toolkit/device.tsx';
import { usePlace } from '../../../toolkit/pages/place.tsx';
import styles from './transfer-bar.module.css';

/** How much of a package is here; stripes run over it while more comes. */
export function TransferBar({ value, active }: { value: number | undefined; active: boolean }) {
  const reducedMotion = useDeviceSettings((settings) => settings.reducedMotion);
  const isSeen = usePlace(({ isCurrent, mayAnimate }) => isCurrent && mayAnimate);
  // A share of 0.256 makes the fill 25.6% wide and gives the stripes the key 25; they are mounted
  // anew once the key becomes 26.
  return (
    <div className={styles.bar}>
      <LinearProgress
        {...(value !== undefined && { value })}
        height={10}
        label="پیشرفت دریافت"
        className={styles.track ?? ''}
      />
      {value !== undefined && value > 0 && (
        <span className={styles.fill} style={{ inlineSize: `${value * 100}%` }}>
          {/* One run for each percent that comes. */}
          {active && isSeen && !reducedMotion && (
            <span key={Math.floor(value * 100)} className={styles.stripes} />
          )}
        </span>
      )}
    </div>
  );
}

import { ZvLogo } from '../../../design/logo.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import styles from './first-look.module.css';
import type { ShownPart } from './last-look.ts';

/**
 * The very first frame: the store as the shopper last saw it, while the application loads behind it.
 * `drawStatic` draws it before React is there, so all that it shows is made for that.
 */
export function FirstLook({ parts }: { parts: readonly ShownPart[] }) {
  if (parts.length === 0) {
    return (
      <div className={styles.opening}>
        <ZvLogo width={140} />
      </div>
    );
  }
  return (
    <div className={styles.whole} inert data-first-look>
      {parts.map(({ box: [left, top, width, height], style, text }) => (
        // The parts were measured from the left.
        <div
          key={`${left} ${top} ${text}`}
          className={styles.part}
          style={{ left, top, width, height, ...style }}
        >
          {!style && <ZvLogo width={width} height={height} />}
          {text?.startsWith('#') ? <Icon name={text.slice(1) as IconName} size={width} /> : text}
        </div>
      ))}
    </div>
  );
}

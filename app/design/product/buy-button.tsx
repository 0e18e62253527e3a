import { Button } from '../../toolkit/controls/button.tsx';
import { Icon } from '../../toolkit/controls/icon.tsx';
import type { IconName } from '../../toolkit/controls/icon-names.ts';
import { tooltip } from '../../toolkit/overlays/tooltip.ts';
import styles from './buy-button.module.css';

/** Puts a product in the cart, or leads to its models. As wide as what holds it; where that is narrow, the icon alone. */
export function ZvBuyButton({
  label,
  icon,
  onPressed,
}: {
  label: string;
  icon: IconName;
  /** Without it the button is disabled. */
  onPressed?: (() => void) | undefined;
}) {
  return (
    <div className={styles.room}>
      <Button
        variant="primary"
        {...tooltip(label)}
        className={styles.button}
        icon={<Icon name={icon} />}
        disabled={!onPressed}
        onClick={onPressed}
      >
        <span className={styles.fold}>
          <span className={styles.label}>{label}</span>
        </span>
      </Button>
    </div>
  );
}

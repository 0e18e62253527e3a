import { Icon } from '../../../toolkit/controls/icon.tsx';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import styles from './checkout-heading.module.css';

/** Heads one decision of a step. */
export function CheckoutHeading({ title, icon }: { title: string; icon: IconName }) {
  return (
    <h2 className={styles.heading}>
      <Icon name={icon} />
      {title}
    </h2>
  );
}

/*
 * Draws one block of text for a photo's stage, as a short label or as the full message.
 */
import type { ProductPhotoStage } from '../../domain/product-photo-stage.ts';
import { classNames } from '../../toolkit/class-names.ts';
import styles from './product-photo-status.module.css';

/** Says how far the shop is with a new photo. */
export function ZvProductPhotoStatus({ stage, compact }: { stage: ProductPhotoStage; compact: boolean }) {
  const text = compact ? stage.label : stage.message;
  // The compact form shows the label but is announced with the whole message.
  return (
    <div
      {...(compact ? { role: 'img', 'aria-label': stage.message } : { role: 'status' })}
      className={classNames(styles.stage, compact && styles.compact)}
    >
      <span>{text}</span>
    </div>
  );
}

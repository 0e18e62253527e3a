/*
 * Draws a thematic break as an `hr`, which has the separator role by itself.
 */
import styles from './divider.module.css';

export function Divider() {
  return <hr className={styles.divider} />;
}

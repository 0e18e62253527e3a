import styles from './message-status.module.css';

/** A few words that stand out: how a conversation stands, or the day on which something was said. */
export function MessageStatus({ text }: { text: string }) {
  return <span className={styles.status}>{text}</span>;
}

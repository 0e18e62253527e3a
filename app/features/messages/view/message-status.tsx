import styles from './message-status.module.css';

/** Small tinted chip: the state of a ticket, or the date between messages. */
export function MessageStatus({ text }: { text: string }) {
  return <span className={styles.status}>{text}</span>;
}

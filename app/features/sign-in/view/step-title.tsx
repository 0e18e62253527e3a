/*
 * Shows the heading of a sign-in step and, when `text` is given, a paragraph below it.
 */
import { zvSentence } from '../../../design/text/sentence.tsx';
import styles from './step-title.module.css';

export function StepTitle({ title, text }: { title: string; text?: string }) {
  return (
    <div>
      <h2 className={styles.title}>{title}</h2>
      {text !== undefined && <p className={styles.text}>{zvSentence(text)}</p>}
    </div>
  );
}

import { zvSentence } from '../../../design/text/sentence.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import styles from './message-notice.module.css';

/** Inline notice of a failure, with an optional retry button. */
export function MessageNotice({
  text,
  offline = false,
  onRetry,
}: {
  text: string;
  /** The shop could not be reached. */
  offline?: boolean;
  onRetry?: (() => void) | undefined;
}) {
  return (
    <div className={styles.notice} role="status">
      <Icon name={offline ? 'cloud_off' : 'info'} />
      <div className={styles.words}>
        <span>{zvSentence(text)}</span>
        {onRetry && (
          <Button variant="text" className={styles.retry} onClick={onRetry}>
            تلاش دوباره
          </Button>
        )}
      </div>
    </div>
  );
}

import { plainText } from '../../../base/plain-text.ts';
import { zvSentence } from '../../../design/text/sentence.tsx';
import { classNames } from '../../../toolkit/class-names.ts';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import styles from './request-notice.module.css';

/** Notice about the request; with `isError`, what stands in its way, which is said aloud, too. */
export function RequestNotice({ text, isError = false }: { text: string; isError?: boolean }) {
  return (
    <div className={classNames(styles.notice, isError && styles.error)} role={isError ? 'alert' : undefined}>
      <Icon name={isError ? 'error' : 'info'} />
      <div className={styles.words}>
        {isError && <strong className={styles.title}>نیاز به بررسی</strong>}
        <span>{zvSentence(plainText(text))}</span>
      </div>
    </div>
  );
}

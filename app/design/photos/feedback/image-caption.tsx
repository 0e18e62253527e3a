/*
 * Draws the caption of a photo outside galleries from the state it is given. A failure becomes a
 * button that asks for the photo again; any other phase gets a line of words, with the bytes and a
 * bar where there is something to show. The wording and the numbers come from the functions in
 * image-texts.
 */
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { ZvLoadingIndicator } from '../../loading.tsx';
import { ShrunkLine } from '../../text/shrunk.tsx';
import type { ZvImageState } from '../loading/image-state.ts';
import styles from './image-feedback.module.css';
import { activeFraction, byteProgress, plainCaption, progressText } from './image-texts.ts';

/**
 * Serves both as the label of the lone icon and as the text of the wider button.
 */
const failed = 'تصویر دریافت نشد؛ تلاش دوباره';

/** `compact`: there is room for a button alone. */
export function ImageCaption({ state, compact }: { state: ZvImageState; compact: boolean }) {
  const { status, isFullActive, isRetried, hasContent } = state;
  const fraction = activeFraction(status);
  // ImageFeedback lets a compact view through only after a failure, so the phase is not asked
  // again and the label may speak of one.
  if (compact) {
    return (
      <div className={styles.middle}>
        <IconButton
          variant="tonal"
          icon={<Icon name="refresh" size={17} />}
          label={failed}
          data-key="image-retry"
          onClick={state.retry}
        />
      </div>
    );
  }
  const caption = plainCaption(status, { isRetried, isFull: isFullActive });
  const progress = progressText(status);
  // The label joins the caption with the bytes but without the percentage: for 900 of 1536 bytes
  // the eye gets 58% as well. Filtering drops an empty byte text, which would otherwise leave a
  // separator at the end.
  return (
    <div
      role="status"
      aria-label={[caption, byteProgress(status)].filter(Boolean).join('، ')}
      className={styles.caption}
      data-passing={status.phase !== 'failed' || undefined}
    >
      {status.phase === 'failed' ? (
        <Button
          variant="text"
          icon={<Icon name="refresh" size={17} />}
          className={styles.retry}
          data-key="image-retry"
          onClick={state.retry}
        >
          <ShrunkLine>{failed}</ShrunkLine>
        </Button>
      ) : (
        <>
          <span className={styles.cause} data-key="image-cause">
            <ShrunkLine>{caption}</ShrunkLine>
          </span>
          {progress && (
            <span className={styles.bytes} data-key="image-byte-progress">
              <ShrunkLine>{progress}</ShrunkLine>
            </span>
          )}
          {(hasContent || fraction !== undefined) && (
            <span className={styles.bar} data-key="image-progress">
              <ZvLoadingIndicator value={fraction} />
            </span>
          )}
        </>
      )}
    </div>
  );
}

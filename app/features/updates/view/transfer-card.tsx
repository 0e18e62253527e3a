/*
 * Shows one transfer as a card: file name, progress text, percentage, bar, speed and time left.
 * The figures and words come from transfer-view, which chooses between a manual transfer and the
 * update service, while the share is handed in by the caller. The card keeps no state; its button
 * passes the package's hash to the native window's want().
 */
import { classNames } from '../../../toolkit/class-names.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { TransferBar } from './transfer-bar.tsx';
import styles from './transfer-card.module.css';
import { fileNameOf, timeLeftText, transferFigures, transferProgressText } from './transfer-view.ts';
import { updatePercentText, updateSizeText } from './update-figures.ts';
import type { UpdateScreenState } from './update-screen-state.ts';

/** The package that is on its way, or of which a part is here. `value` is that part, if it is known. */
export function TransferCard({
  state,
  value,
}: {
  state: Readonly<UpdateScreenState>;
  value: number | undefined;
}) {
  // Unknown speed and time become 0, which the checks below hide, so the row of figures vanishes
  // when neither is above zero.
  const { candidate, isDownloading, bytesPerSecond = 0, secondsLeft = 0 } = transferFigures(state);
  // Once the phone has failed to show its window, the button for it is gone as well.
  const mayShowWindow = state.transferring && !state.ready && !state.window.isUnavailable;
  // A manual transfer that can be resumed but has no known share gets an empty bar, while the
  // percentage stays hidden.
  return (
    <div className={styles.card}>
      {candidate && (
        <>
          <FileLabel name={fileNameOf(state, candidate)} />
          {mayShowWindow && (
            <Button
              variant="text"
              data-key="show-native-transfer"
              onClick={() => state.window.want(candidate.sha256)}
            >
              نمایش پنجرهٔ دریافت
            </Button>
          )}
        </>
      )}
      <div className={styles.row}>
        <span>{transferProgressText(state)}</span>
        {value !== undefined && (
          <span className={styles.percent} data-key="update-percent">
            {updatePercentText(value)}
          </span>
        )}
      </div>
      <TransferBar value={value ?? (state.resumesManual ? 0 : undefined)} active={isDownloading} />
      {(bytesPerSecond > 0 || secondsLeft > 0) && (
        <div className={classNames(styles.row, styles.figures)}>
          {bytesPerSecond > 0 && (
            <span data-key="update-speed">سرعت: {updateSizeText(bytesPerSecond)} بر ثانیه</span>
          )}
          {secondsLeft > 0 && (
            <span data-key="update-eta">زمان تقریبی باقی‌مانده: {timeLeftText(secondsLeft)}</span>
          )}
        </div>
      )}
    </div>
  );
}

/** The name of a file from left to right, or words in its place. */
export function FileLabel({ name }: { name: string }) {
  // The name zelvora-2.apk starts with an ASCII letter and runs left to right in code style; the
  // Persian words that fileNameOf falls back to run right to left.
  const isFile = /^[A-Za-z0-9]/.test(name);
  return (
    <p
      dir={isFile ? 'ltr' : 'rtl'}
      className={classNames(styles.file, isFile && styles.code)}
      data-key="update-filename"
    >
      {name}
    </p>
  );
}

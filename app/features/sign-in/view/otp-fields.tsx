import {
  type KeyboardEvent,
  type RefObject,
  useEffect,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
} from 'react';
import type { ValueNotifier } from '../../../base/change-notifier.ts';
import { persianDigits } from '../../../base/digits.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import palette from './login-palette.module.css';
import { emptyCell, OtpCells, otpLength } from './otp-cells.ts';
import styles from './otp-fields.module.css';

/**
 * The cells for a code of six digits, which `controller` holds as one text. It can be typed, pasted anywhere, or
 * filled in by the phone. Nothing is sent: the keyboard's own button calls `onSubmitted`.
 */
export function OtpFields({
  label,
  controller,
  focusNode,
  enabled,
  onSubmitted,
  onEdited,
  errorText,
}: {
  /** What the cells are for: the heading above them. */
  label: string;
  controller: ValueNotifier<string>;
  /** Gets the first cell. */
  focusNode: RefObject<HTMLInputElement | null>;
  enabled: boolean;
  onSubmitted: () => void;
  /** The shopper has changed the code. */
  onEdited?: () => void;
  errorText?: string | undefined;
}) {
  const errorId = useId();
  const inputs = useRef<(HTMLInputElement | null)[]>([]);
  const edited = useRef(onEdited);
  useLayoutEffect(() => {
    edited.current = onEdited;
  });
  const cells = useMemo(
    () =>
      new OtpCells(
        controller,
        {
          write: (cell, text, select) => write(inputs.current[cell], text, select),
          focus: (cell) => inputs.current[cell]?.focus(),
        },
        () => edited.current?.(),
      ),
    [controller],
  );
  const slots = useListenable(cells, (cells) => cells.slots);
  const isInvalid = errorText !== undefined;
  useEffect(() => {
    cells.readCode();
    return () => cells.dispose();
  }, [cells]);

  const onKeyDown = (cell: number, event: KeyboardEvent) => {
    // The row runs from left to right, whatever the page does.
    const beside = { ArrowLeft: cell - 1, ArrowRight: cell + 1 }[event.key];
    if (beside !== undefined) {
      if (beside < 0 || beside >= otpLength) return;
      event.preventDefault();
      inputs.current[beside]?.focus();
    } else if (event.key === 'Backspace' && slots[cell] === '' && cell > 0) {
      event.preventDefault();
      cells.delete(cell);
    } else if (event.key === 'Enter') onSubmitted();
  };

  return (
    <div className={palette.colors}>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame of its own */}
      <div
        role="group"
        aria-label={label}
        dir="ltr"
        className={styles.row}
        data-invalid={isInvalid || undefined}
      >
        {slots.map((digit, cell) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a cell is known by its place alone
          <div key={cell} className={styles.cell} data-filled={digit !== '' || undefined}>
            <input
              ref={(input) => {
                inputs.current[cell] = input;
                if (cell === 0) focusNode.current = input;
              }}
              data-key={`otp-digit-${cell}`}
              className={styles.input}
              defaultValue={emptyCell}
              disabled={!enabled}
              inputMode="numeric"
              enterKeyHint="done"
              autoComplete={cell === 0 ? 'one-time-code' : 'off'}
              aria-label={`رقم ${persianDigits(String(cell + 1))} از ۶`}
              aria-invalid={isInvalid}
              aria-describedby={cell === 0 && errorText !== undefined ? errorId : undefined}
              onInput={({ currentTarget }) => cells.change(cell, currentTarget.value)}
              onKeyDown={(event) => onKeyDown(cell, event)}
              onFocus={() => cells.select(cell)}
              onClick={() => cells.select(cell)}
            />
            <span className={styles.digit} data-key={`otp-visible-digit-${cell}`} aria-hidden>
              {persianDigits(digit)}
            </span>
          </div>
        ))}
      </div>
      {errorText !== undefined && (
        <p id={errorId} className={styles.error} role="alert">
          {errorText}
        </p>
      )}
    </div>
  );
}

function write(input: HTMLInputElement | null | undefined, text: string, select: boolean): void {
  if (!input || (input.value === text && !select)) return;
  input.value = text;
  const isEmpty = text === emptyCell;
  input.setSelectionRange(select && !isEmpty ? 0 : text.length, text.length);
}

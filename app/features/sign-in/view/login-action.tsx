/*
 * Draws the main button of a step, with an icon on either side of its words and a ring while it
 * works. The box around it carries the `stepAction` attribute, by which the card finds the
 * button's place when it animates a change of step.
 */
import type { ReactNode } from 'react';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import { outOfUse } from '../../../toolkit/controls/out-of-use.ts';
import { useUnhurried } from '../../../toolkit/use-unhurried.tsx';
import styles from './login-action.module.css';

/** Marks it in the page. */
export const stepAction = 'data-step-action';

/** Main button of a sign-in step. While it works, `busy` shows that; without `onPressed` it is disabled. */
export function ZvLoginAction({
  onPressed,
  busy,
  icon,
  iconAlignment = 'start',
  label,
}: {
  /**
   * May be undefined but not left out, so every step has to state when its button can't be
   * pressed.
   */
  onPressed: (() => void) | undefined;
  busy: boolean;
  icon: IconName;
  iconAlignment?: 'start' | 'end';
  label: ReactNode;
}) {
  const drawing = <Icon name={icon} size={20} />;
  // Only the look goes through `useUnhurried`; `aria-live` and `outOfUse` take `busy` directly and
  // don't depend on whether the ring is shown.
  const looksBusy = useUnhurried(busy, busy);
  const words = useUnhurried(label, busy);
  return (
    <div
      {...{ [stepAction]: '' }}
      className={styles.action}
      aria-live={busy ? 'polite' : undefined}
      data-busy={looksBusy || undefined}
    >
      <button
        type="button"
        className={styles.button}
        disabled={!onPressed}
        onClick={onPressed}
        {...outOfUse({ busy })}
      >
        {iconAlignment === 'start' && drawing}
        <span>{words}</span>
        {iconAlignment === 'end' && drawing}
      </button>
      {looksBusy && (
        <svg viewBox="0 0 18 18" className={styles.ring} data-key="login-busy-ring" aria-hidden="true">
          <circle cx="9" cy="9" r="8" opacity="0.42" />
          <path d="M3.34 3.34A8 8 0 0 1 14.66 3.34" />
        </svg>
      )}
    </div>
  );
}

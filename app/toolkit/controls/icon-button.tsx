import type { ComponentProps, ReactNode } from 'react';
import { classNames } from '../class-names.ts';
import { tooltip } from '../overlays/tooltip.tsx';
import { Icon } from './icon.tsx';
import styles from './icon-button.module.css';
import type { IconName } from './icon-names.ts';
import { whileBusy } from './while-busy.ts';

export interface IconButtonProps extends Omit<ComponentProps<'button'>, 'children' | 'aria-label'> {
  readonly icon: IconName | ReactNode;
  /** What it does, for screen readers and under a resting mouse. */
  readonly label: string;
  readonly variant?: 'plain' | 'filled' | 'tonal';
  /** For a button that stays pressed until it is touched again. */
  readonly pressed?: boolean;
  /** It works on what it was pressed for. `disabled` is for what can't be pressed at all. */
  readonly busy?: boolean;
}

export function IconButton({
  icon,
  label,
  variant = 'plain',
  pressed,
  busy = false,
  className,
  ...rest
}: IconButtonProps) {
  return (
    <button
      type="button"
      {...tooltip(label)}
      aria-pressed={pressed}
      {...rest}
      {...(busy && whileBusy)}
      className={classNames(styles.button, styles[variant], className)}
    >
      {typeof icon === 'string' ? <Icon name={icon as IconName} /> : icon}
    </button>
  );
}

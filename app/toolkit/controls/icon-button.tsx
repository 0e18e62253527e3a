/*
 * Draws a button that shows just an icon and gets its name from `label` by way of the tooltip
 * props.
 */
import type { ComponentProps, ReactNode } from 'react';
import { classNames } from '../class-names.ts';
import { tooltip } from '../overlays/tooltip.ts';
import { Icon } from './icon.tsx';
import styles from './icon-button.module.css';
import type { IconName } from './icon-names.ts';
import { type OutOfUse, outOfUse } from './out-of-use.ts';

export interface IconButtonProps extends Omit<ComponentProps<'button'>, 'children' | 'aria-label'>, OutOfUse {
  readonly icon: IconName | ReactNode;
  /** What it does, for screen readers and under a resting mouse. */
  readonly label: string;
  readonly variant?: 'plain' | 'filled' | 'tonal';
}

export function IconButton({
  icon,
  label,
  variant = 'plain',
  busy,
  ended,
  className,
  ...rest
}: IconButtonProps) {
  // The order of the spreads matters: a caller's props override the tooltip's, and `outOfUse`
  // comes last so that its `onClick` replaces the caller's while the button is busy or ended.
  return (
    <button
      type="button"
      {...tooltip(label)}
      {...rest}
      {...outOfUse({ busy, ended })}
      className={classNames(styles.button, styles[variant], className)}
    >
      {typeof icon === 'string' ? <Icon name={icon as IconName} /> : icon}
    </button>
  );
}

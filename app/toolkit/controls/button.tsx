import type { ComponentProps, ReactNode } from 'react';
import { classNames } from '../class-names.ts';
import styles from './button.module.css';
import { Icon } from './icon.tsx';
import type { IconName } from './icon-names.ts';
import { whileBusy } from './while-busy.ts';

export interface ButtonProps extends ComponentProps<'button'> {
  /**
   * How much it asks for attention: `primary`, painted with the shop's gradient, is for what a page is
   * there for; then filled, tonal, outlined, text.
   */
  readonly variant?: 'primary' | 'filled' | 'tonal' | 'outlined' | 'text';
  readonly icon?: IconName | ReactNode;
  readonly iconAt?: 'start' | 'end';
  /** What it does cannot be undone. */
  readonly danger?: boolean;
  /** As wide as what holds it. */
  readonly wide?: boolean;
  /** It works on what it was pressed for. `disabled` is for what can't be pressed at all. */
  readonly busy?: boolean;
}

export function Button({
  variant = 'filled',
  icon,
  iconAt = 'start',
  danger = false,
  wide = false,
  busy = false,
  className,
  children,
  ...rest
}: ButtonProps) {
  const drawing = typeof icon === 'string' ? <Icon name={icon as IconName} /> : icon;
  return (
    <button
      type="button"
      {...rest}
      {...(busy && whileBusy)}
      className={classNames(
        styles.button,
        styles[variant],
        danger && styles.danger,
        wide && styles.wide,
        className,
      )}
    >
      {iconAt === 'start' && drawing}
      {children}
      {iconAt === 'end' && drawing}
    </button>
  );
}

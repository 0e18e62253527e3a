import type { ComponentProps, ReactNode } from 'react';
import { classNames } from '../class-names.ts';
import { decisiveControl } from '../taps/decisive.ts';
import styles from './button.module.css';
import { Icon } from './icon.tsx';
import type { IconName } from './icon-names.ts';
import { type OutOfUse, outOfUse } from './out-of-use.ts';

interface ButtonProps extends ComponentProps<'button'>, OutOfUse {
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
  /**
   * It orders, pays, sends or saves for all shoppers: like one of danger, a finger presses it only once it can have
   * read what it says now.
   */
  readonly decisive?: boolean;
}

export function Button({
  variant = 'filled',
  icon,
  iconAt = 'start',
  danger = false,
  wide = false,
  busy,
  ended,
  decisive = false,
  className,
  children,
  ...rest
}: ButtonProps) {
  const drawing = typeof icon === 'string' ? <Icon name={icon as IconName} /> : icon;
  return (
    <button
      type="button"
      {...rest}
      {...outOfUse({ busy, ended })}
      {...((decisive || danger) && decisiveControl)}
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

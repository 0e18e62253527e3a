import type { ComponentProps, CSSProperties, ReactNode } from 'react';
import { classNames } from '../toolkit/class-names.ts';
import { Button } from '../toolkit/controls/button.tsx';
import { useScaledText } from '../toolkit/device.tsx';
import styles from './layout.module.css';

/** Limits the width of texts and forms, so that they stay readable on wide screens. */
export function ZvReadableColumn({
  maxWidth,
  children,
}: {
  maxWidth?: number | undefined;
  children: ReactNode;
}) {
  return (
    <div
      className={styles.column}
      style={maxWidth ? ({ '--widest': `${maxWidth}px` } as CSSProperties) : undefined}
    >
      {children}
    </div>
  );
}

/** Makes an element the rounded surface on which cards and tiles stand: `<div {...raisedSurface()}>`. */
export function raisedSurface({
  selected = false,
  className,
}: {
  selected?: boolean;
  className?: string | undefined;
} = {}) {
  return { className: classNames(styles.raised, className), 'data-selected': selected || undefined };
}

/** The same as a view. */
export function ZvRaisedSurface({
  selected,
  className,
  ...rest
}: ComponentProps<'div'> & { selected?: boolean }) {
  return <div {...rest} {...raisedSurface({ selected, className })} />;
}

/** Heads a section of a page; its action moves below the title where both do not fit side by side. */
export function ZvSectionTitle({
  title,
  actionLabel,
  onAction,
}: {
  title: string;
  actionLabel?: string;
  onAction?: () => void;
}) {
  const isLarge = useScaledText(14) > 21;
  return (
    <div className={classNames(styles.section, isLarge && styles.stacked)}>
      <h2 className={styles.title}>{title}</h2>
      {actionLabel && onAction && (
        <Button variant="text" className={styles.action} onClick={onAction}>
          {actionLabel}
        </Button>
      )}
    </div>
  );
}

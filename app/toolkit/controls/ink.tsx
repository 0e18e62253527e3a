import type { ComponentProps } from 'react';
import { classNames } from '../class-names.ts';
import styles from './ink.module.css';

/**
 * A button without a look of its own around any content, such as a card or a picture. Set `border-radius` to its
 * shape.
 */
export function Ink({ className, ...rest }: ComponentProps<'button'>) {
  return <button type="button" {...rest} className={classNames(styles.ink, className)} />;
}

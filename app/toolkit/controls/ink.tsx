import type { ComponentProps } from 'react';
import { classNames } from '../class-names.ts';
import styles from './ink.module.css';

/** Makes any content one touchable thing, as a card or a picture is. Set `border-radius` to its shape. */
export function Ink({ className, ...rest }: ComponentProps<'button'>) {
  return <button type="button" {...rest} className={classNames(styles.ink, className)} />;
}

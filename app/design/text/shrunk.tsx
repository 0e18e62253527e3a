import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { classNames } from '../../toolkit/class-names.ts';
import { shrinkToFit } from './shrink-to-fit.ts';
import styles from './shrunk.module.css';

/** A line that is never broken, but drawn smaller where it finds no room. */
export function ShrunkLine({ className, children }: { className?: string | undefined; children: ReactNode }) {
  const line = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => (line.current ? shrinkToFit(line.current) : undefined), []);
  return (
    <span className={styles.room}>
      <span ref={line} className={classNames(styles.line, className)}>
        {children}
      </span>
    </span>
  );
}

/** The same for a block that must fit into the height of what holds it as well. */
export function ShrunkBox({ children }: { children: ReactNode }) {
  const block = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => (block.current ? shrinkToFit(block.current, { inHeight: true }) : undefined), []);
  return (
    <span className={styles.box}>
      <span ref={block} className={styles.line}>
        {children}
      </span>
    </span>
  );
}

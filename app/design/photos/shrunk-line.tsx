import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { shrinkToFit } from '../product/shrink-to-fit.ts';
import styles from './shrunk-line.module.css';

/** A line that is never broken, but drawn smaller where it finds no room. */
export function ShrunkLine({ children }: { children: ReactNode }) {
  const line = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => (line.current ? shrinkToFit(line.current) : undefined), []);
  return (
    <span className={styles['room']}>
      <span ref={line} className={styles['line']}>
        {children}
      </span>
    </span>
  );
}

import { useEffect, useRef } from 'react';
import { TooltipHost } from '../overlays/tooltip-host.tsx';
import { catchFocus } from './catch-focus.ts';
import styles from './page-aids.module.css';

/** Helps whoever uses the pages by mouse, by keys or without eyes. It stands beside the root stack, and may come later. */
export function PageAids() {
  const layer = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const pages = layer.current?.parentElement;
    return pages ? catchFocus(pages) : undefined;
  }, []);
  return (
    <div ref={layer} className={styles.layer}>
      <TooltipHost />
    </div>
  );
}

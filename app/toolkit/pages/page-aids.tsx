import { useEffect } from 'react';
import { createPortal } from 'react-dom';
import { TooltipHost } from '../overlays/tooltip-host.tsx';
import { catchFocus } from './catch-focus.ts';
import styles from './page-aids.module.css';
import { quietFocus } from './quiet-focus.ts';
import { scrollByKeys } from './scroll-keys.ts';
import { tellPage } from './tell-page.ts';

/** Accessibility of the pages for mouse, keys and screen readers. One for all pages, which may come later than they. */
export function PageAids() {
  useEffect(() => catchFocus(document.body), []);
  useEffect(() => tellPage(), []);
  useEffect(scrollByKeys, []);
  useEffect(quietFocus, []);
  return createPortal(
    <div className={styles.layer}>
      <TooltipHost />
    </div>,
    document.body,
  );
}

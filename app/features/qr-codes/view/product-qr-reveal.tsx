/*
 * Lays a canvas with an animated frame over its children. One effect starts the animation and
 * watches the size; both repaint from the same progress, which lives in a ref, so a new theme or
 * setting carries on from where the frame was instead of starting again.
 */
import { type ReactNode, useEffect, useRef } from 'react';
import { useAppearance } from '../../../design/theme/appearance-scope.tsx';
import { pageLook } from '../../../design/theme/page-look.ts';
import { useDeviceSettings } from '../../../toolkit/device.tsx';
import { watchSize } from '../../../toolkit/watch-size.ts';
import styles from './product-qr-reveal.module.css';
import { paintQrFrame } from './qr-frame.ts';

const introMs = 1250;

/** Frames the code of a product; the frame grows into place when the code first appears. */
export function ProductQrReveal({ children }: { children: ReactNode }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const progress = useRef(0);
  const appearance = useAppearance();
  const theme = appearance?.revision;
  const isStill = useDeviceSettings(
    ({ reducedMotion, accessibleNavigation }) => reducedMotion || accessibleNavigation,
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: another theme paints it anew
  useEffect(() => {
    const element = canvas.current;
    const brush = element?.getContext('2d');
    if (!element || !brush) return;
    const look = pageLook();
    const rightToLeft = getComputedStyle(element).direction === 'rtl';
    // Until the first size arrives, paintQrFrame() clears the canvas and draws nothing.
    let size = { width: 0, height: 0 };
    const paint = () => paintQrFrame(brush, { ...look, ...size, rightToLeft, progress: progress.current });
    const unwatch = watchSize(element, ({ width, height }) => {
      const density = devicePixelRatio;
      size = { width, height };
      // A new size wipes the canvas and its scale, so both are restored at once, even when the
      // animation has ended.
      element.width = Math.round(width * density);
      element.height = Math.round(height * density);
      brush.scale(density, density);
      paint();
    });
    // The loop below then paints one finished frame and stops.
    if (isStill) progress.current = 1;
    let began: number | undefined;
    let frame = 0;
    const step = (now: number) => {
      // Dates the start back by what has already run: at a progress of 0.4 it lies 500 of the 1250
      // ms in the past.
      began ??= now - progress.current * introMs;
      progress.current = Math.min(1, (now - began) / introMs);
      paint();
      if (progress.current < 1) frame = requestAnimationFrame(step);
    };
    frame = requestAnimationFrame(step);
    return () => {
      cancelAnimationFrame(frame);
      unwatch();
    };
  }, [isStill, theme]);

  return (
    <div className={styles.reveal}>
      <div className={styles.panel}>{children}</div>
      <canvas ref={canvas} className={styles.frame} />
    </div>
  );
}

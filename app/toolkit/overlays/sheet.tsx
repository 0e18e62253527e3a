import { type CSSProperties, type ReactNode, useEffect, useRef } from 'react';
import { useDeviceSettings } from '../device.tsx';
import type { PageStackController } from '../pages/page-stack.ts';
import type { RouteOptions, StackRoute } from '../pages/stack-route.ts';
import { ModalFrame } from './modal-frame.tsx';
import styles from './sheet.module.css';
import { dragSheet } from './sheet-drag.ts';

export interface SheetOptions<T> {
  readonly name?: string;
  /** Draws the inside; `route.close(result)` ends the sheet. */
  view(route: StackRoute<T>): ReactNode;
  /** The name for screen readers, when there is no title inside. */
  readonly label?: string;
  /** Where it comes from: below when not given; a navigation drawer comes from the start. */
  readonly edge?: 'bottom' | 'start';
  /** The widest it may become, in points: 640 from below, 320 from the side when not given. */
  readonly width?: number;
  /** A fixed height as a share of the screen; otherwise as high as its content. */
  readonly height?: number;
  /** With a fixed height: a finger may lower it to this share of the screen, and raise it again. */
  readonly leastHeight?: number;
}

/** Slides a sheet over everything on the stack and waits for its answer; none when it was pushed away. */
export function showSheet<T>(stack: PageStackController, options: SheetOptions<T>): Promise<T | undefined> {
  return stack.push(sheetRoute(options));
}

/** The same as a route, for those who keep hold of it: `stack.open(sheetRoute(…))`. */
export function sheetRoute<T>(options: SheetOptions<T>): RouteOptions<T> {
  return {
    kind: 'sheet',
    name: options.name,
    view: (route) => <SheetFrame options={options} route={route} />,
  };
}

function SheetFrame<T>({ options, route }: { options: SheetOptions<T>; route: StackRoute<T> }) {
  const { label, edge = 'bottom', width = edge === 'bottom' ? 640 : 320, height, leastHeight } = options;
  const reducedMotion = useDeviceSettings((settings) => settings.reducedMotion);
  const surface = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const sheet = surface.current;
    if (!sheet) return;
    const isRightToLeft = getComputedStyle(sheet).direction === 'rtl';
    const scrim = sheet.parentElement?.querySelector<HTMLElement>('[data-part=scrim]');
    return dragSheet(sheet, {
      towards: edge === 'bottom' ? 'down' : isRightToLeft ? 'right' : 'left',
      leastHeight: leastHeight ? () => leastHeight * (sheet.parentElement?.clientHeight ?? 0) : undefined,
      animated: !reducedMotion,
      close: () => {
        route.stack.maybePop();
        return !route.isActive;
      },
      moved: (share) => scrim?.style.setProperty('opacity', `${1 - share}`),
    });
  }, [route, edge, leastHeight, reducedMotion]);
  return (
    <ModalFrame
      route={route}
      label={label}
      edge={edge}
      surface={surface}
      className={`${styles.sheet} ${styles[edge]}`}
      style={{ '--widest': `${width}px`, blockSize: height && `${height * 100}%` } as CSSProperties}
    >
      {edge === 'bottom' ? <div className={styles.handle} aria-hidden /> : null}
      <div className={styles.inside}>{options.view(route)}</div>
    </ModalFrame>
  );
}

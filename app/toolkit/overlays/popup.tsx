import { type ReactNode, useLayoutEffect, useRef } from 'react';
import type { PageStackController } from '../pages/page-stack.ts';
import type { RouteOptions, StackRoute } from '../pages/stack-route.ts';
import { ModalFrame } from './modal-frame.tsx';
import { placeBeside } from './place-beside.ts';
import styles from './popup.module.css';

/** A control, or a point on the screen as pointer events tell it. */
export type PopupAnchor = Element | { readonly x: number; readonly y: number };

export interface PopupOptions<T> {
  readonly name?: string;
  readonly anchor: PopupAnchor;
  /** The name for screen readers. */
  readonly label: string;
  view(route: StackRoute<T>): ReactNode;
}

/** Opens a panel beside a control and waits for its answer. A touch beside it closes it and does nothing else. */
export function showPopup<T>(stack: PageStackController, options: PopupOptions<T>): Promise<T | undefined> {
  return stack.push(popupRoute(options));
}

function popupRoute<T>({ name, anchor, label, view }: PopupOptions<T>): RouteOptions<T> {
  return {
    kind: 'menu',
    name,
    view: (route) => (
      <PopupFrame route={route} anchor={anchor} label={label}>
        {view(route)}
      </PopupFrame>
    ),
  };
}

/** Keeps its panel beside the anchor, also when the keyboard comes or the content grows. */
export function PopupFrame({
  route,
  anchor,
  label,
  isDialog,
  asWideAsAnchor = false,
  children,
}: {
  route: StackRoute;
  anchor: PopupAnchor;
  label?: string;
  isDialog?: boolean;
  asWideAsAnchor?: boolean;
  children: ReactNode;
}) {
  const surface = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const panel = surface.current;
    const layer = panel?.parentElement;
    if (!panel || !layer) return;
    const place = () => {
      const room = layer.getBoundingClientRect();
      const beside =
        anchor instanceof Element ? anchor.getBoundingClientRect() : { ...anchor, width: 0, height: 0 };
      if (asWideAsAnchor) panel.style.minInlineSize = `${beside.width}px`;
      const rightToLeft = getComputedStyle(layer).direction === 'rtl';
      const placeAt = (height: number) =>
        placeBeside(beside, { width: panel.offsetWidth, height }, room, { rightToLeft });
      // Its whole height, whatever it was held to before.
      const whole = panel.scrollHeight + panel.offsetHeight - panel.clientHeight;
      const { maxHeight: most } = placeAt(whole);
      const height = whole > most ? endInsideEntry(panel, most) : whole;
      const { x, y, maxHeight, origin } = placeAt(height);
      panel.style.maxBlockSize = `${Math.min(height, maxHeight)}px`;
      panel.style.insetBlockStart = `${y - room.y}px`;
      // The place was reckoned from the left side of the screen.
      panel.style.left = `${x - room.x}px`;
      panel.style.transformOrigin = origin;
    };
    place();
    panel.querySelector('[data-autofocus]')?.scrollIntoView({ block: 'nearest' });
    const sizes = new ResizeObserver(place);
    sizes.observe(layer);
    sizes.observe(panel);
    return () => sizes.disconnect();
  }, [anchor, asWideAsAnchor]);
  return (
    <ModalFrame
      route={route}
      label={label}
      isDialog={isDialog}
      dimmed={false}
      surface={surface}
      className={styles.popup}
    >
      {children}
    </ModalFrame>
  );
}

/** A list that goes on ends in the middle of an entry: were the last one whole, it would look finished. */
function endInsideEntry(panel: HTMLElement, most: number): number {
  const entries = [...panel.querySelectorAll<HTMLElement>('[role=option], [role=menuitem]')];
  const middles = entries.map(({ offsetTop, offsetHeight }) => offsetTop + offsetHeight / 2);
  return middles.findLast((middle) => middle <= most) ?? most;
}

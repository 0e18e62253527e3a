import { type MouseEvent, type ReactNode, useRef } from 'react';
import { classNames } from '../../toolkit/class-names.ts';
import { showMenu } from '../../toolkit/menu.tsx';
import { usePageStack } from '../../toolkit/page-stack-view.tsx';
import type { ZvHaptic } from '../haptic.ts';
import { followMenuPress } from './menu-press.ts';
import { menuItemsOf, type ZvObjectAction } from './object-action.tsx';
import styles from './object-region.module.css';

/**
 * Offers what can be done with the object inside: to a long press and a right click where they are, to the
 * keyboard's menu keys in the middle. Presses of any other kind go to the object itself.
 */
export function ZvObjectRegion({
  actions = [],
  actionsBuilder,
  feedback,
  runSingleAction = false,
  openOnLongPress = true,
  className,
  children,
}: {
  actions?: readonly ZvObjectAction[];
  /** Asked at every opening; `actions` hold when it gives nothing. */
  actionsBuilder?: () => readonly ZvObjectAction[] | undefined;
  feedback: (cue: ZvHaptic) => void;
  /** An action that is the only one needs no menu. */
  runSingleAction?: boolean;
  openOnLongPress?: boolean;
  className?: string | undefined;
  children: ReactNode;
}) {
  const stack = usePageStack();
  const region = useRef<HTMLDivElement>(null);

  const open = async (anchor: { x: number; y: number }) => {
    // Something may have opened over it meanwhile.
    if (!region.current || region.current.closest('[inert]')) return;
    const available = actionsBuilder?.() ?? actions;
    const [first] = available;
    if (!first) return;
    if (runSingleAction && available.length === 1) {
      first.onSelected();
      return;
    }
    feedback('select');
    const chosen = await showMenu(stack, { anchor, items: menuItemsOf(available) });
    if (region.current) chosen?.onSelected();
  };

  const openByBrowser = (event: MouseEvent) => {
    const isText = event.target instanceof Element && event.target.closest('input, textarea');
    if (event.defaultPrevented || isText) return;
    event.preventDefault();
    const { button, pointerType } = event.nativeEvent as PointerEvent;
    // Without any button it was the menu key, Shift and F10, or a screen reader.
    if (button !== -1 || pointerType === 'touch' || !region.current) return;
    const { x, y, width, height } = region.current.getBoundingClientRect();
    void open({ x: x + width / 2, y: y + height / 2 });
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the object inside is the control; this only adds to it
    <div
      ref={region}
      className={classNames(openOnLongPress && styles['held'], className)}
      onPointerDown={({ nativeEvent }) =>
        followMenuPress(nativeEvent, { longPress: openOnLongPress, open: (point) => void open(point) })
      }
      onContextMenu={openByBrowser}
    >
      {children}
    </div>
  );
}

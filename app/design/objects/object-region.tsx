import { type ReactNode, type RefCallback, useCallback, useRef } from 'react';
import { usePress } from '../../toolkit/gestures/use-press.tsx';
import { showMenu } from '../../toolkit/overlays/show.tsx';
import { usePageStack } from '../../toolkit/pages/page-stack-view.tsx';
import type { ZvHaptic } from '../haptic.ts';
import { menuItemsOf, type ZvObjectAction } from './object-action.tsx';

const holdMs = 500;
/** No finger rests that long. */
const never = 2 ** 30;

export interface ObjectRegion {
  actions?: readonly ZvObjectAction[];
  /** Asked at every opening; `actions` hold when it gives nothing. */
  actionsBuilder?: () => readonly ZvObjectAction[] | undefined;
  feedback: (cue: ZvHaptic) => void;
  /** An action that is the only one needs no menu. */
  runSingleAction?: boolean;
  openOnLongPress?: boolean;
}

/**
 * Context menu of an object, whose element takes this as its `ref`. A long press and a right click open it where they
 * are, the keyboard's menu keys in the middle; presses of any other kind go to the object itself.
 */
export function useObjectRegion({
  actions = [],
  actionsBuilder,
  feedback,
  runSingleAction = false,
  openOnLongPress = true,
}: ObjectRegion): RefCallback<HTMLDivElement> {
  const stack = usePageStack();
  const region = useRef<HTMLElement>(null);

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
    const chosen = await showMenu(stack, { anchor, label: 'گزینه‌ها', items: menuItemsOf(available) });
    if (region.current) chosen?.onSelected();
  };

  const press = usePress({ longPressMs: openOnLongPress ? holdMs : never }, (news) => {
    if (news.type === 'long press') void open(news);
  });
  return useCallback(
    (element: HTMLDivElement) => {
      region.current = element;
      const stop = press(element);
      return () => {
        region.current = null;
        stop?.();
      };
    },
    [press],
  );
}

/** Context menu of the object inside. */
export function ZvObjectRegion({
  className,
  children,
  ...region
}: ObjectRegion & { className?: string | undefined; children: ReactNode }) {
  const attach = useObjectRegion(region);
  return (
    <div ref={attach} className={className}>
      {children}
    </div>
  );
}

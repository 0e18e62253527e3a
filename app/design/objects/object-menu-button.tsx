import { type ReactNode, useRef } from 'react';
import { Icon } from '../../toolkit/controls/icon.tsx';
import { IconButton } from '../../toolkit/controls/icon-button.tsx';
import type { IconName } from '../../toolkit/controls/icon-names.ts';
import { showMenu } from '../../toolkit/overlays/show.tsx';
import { usePageStack } from '../../toolkit/pages/page-stack-view.tsx';
import { menuItemsOf, type ZvObjectAction } from './object-action.tsx';

const dots = <Icon name="more_horiz" size={20} />;

/** Overflow menu: a button that opens what can be done with an object at that moment. */
export function ZvObjectMenuButton({
  actions,
  tooltip,
  icon = dots,
  disabled,
  busy,
  onOpened,
  opener,
}: {
  actions: () => readonly ZvObjectAction[];
  /** The button's name. */
  tooltip: string;
  icon?: IconName | ReactNode;
  disabled?: boolean;
  /** What was chosen there is being done: the focus stays. */
  busy?: boolean;
  onOpened?: () => void;
  /** Is given the way to open the menu without a touch. */
  opener?: (open: () => void) => void;
}) {
  const stack = usePageStack();
  const button = useRef<HTMLButtonElement>(null);
  const open = async () => {
    const anchor = button.current;
    const items = menuItemsOf(actions());
    if (!anchor || items.length === 0) return;
    onOpened?.();
    const action = await showMenu(stack, { anchor, label: tooltip, items });
    if (anchor.isConnected) action?.onSelected();
  };
  return (
    <IconButton
      ref={(element) => {
        button.current = element;
        opener?.(() => void open());
      }}
      icon={icon}
      label={tooltip}
      aria-haspopup="menu"
      disabled={disabled}
      busy={busy}
      onClick={() => void open()}
    />
  );
}

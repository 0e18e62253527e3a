import { useRef } from 'react';
import { Icon } from '../../toolkit/controls/icon.tsx';
import { IconButton } from '../../toolkit/controls/icon-button.tsx';
import { showMenu } from '../../toolkit/overlays/show.tsx';
import { usePageStack } from '../../toolkit/pages/page-stack-view.tsx';
import { menuItemsOf, type ZvObjectAction } from './object-action.tsx';

/** Overflow menu: three dots that open what can be done with an object. */
export function ZvObjectMenuButton({
  actions,
  tooltip,
  disabled,
  busy,
  onOpened,
}: {
  actions: readonly ZvObjectAction[];
  /** The button's name. */
  tooltip: string;
  disabled?: boolean;
  /** What was chosen there is being done: the focus stays. */
  busy?: boolean;
  onOpened?: () => void;
}) {
  const stack = usePageStack();
  const button = useRef<HTMLButtonElement>(null);
  const open = async () => {
    const anchor = button.current;
    if (!anchor || actions.length === 0) return;
    onOpened?.();
    const action = await showMenu(stack, { anchor, label: tooltip, items: menuItemsOf(actions) });
    if (anchor.isConnected) action?.onSelected();
  };
  return (
    <IconButton
      ref={button}
      icon={<Icon name="more_horiz" size={20} />}
      label={tooltip}
      aria-haspopup="menu"
      disabled={disabled}
      busy={busy}
      onClick={() => void open()}
    />
  );
}

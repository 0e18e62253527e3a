/*
 * Works out the menu's items only when it opens, by a press or through the function handed to
 * `opener`, and runs the chosen action once `showMenu` has settled.
 */
import { type ReactNode, useRef } from 'react';
import { menuItemsOf, type ZvObjectAction } from '../../../design/objects/object-action.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import { showMenu } from '../../../toolkit/overlays/menu.tsx';
import { usePageStack } from '../../../toolkit/pages/page-stack-view.tsx';

/** A button that opens a menu with what can be done at that moment. */
export function ActionMenuButton({
  icon,
  label,
  actions,
  onOpened,
  opener,
}: {
  icon: IconName | ReactNode;
  label: string;
  actions: () => readonly ZvObjectAction[];
  onOpened: () => void;
  /** Is given the way to open the menu without a touch. */
  opener?: (open: () => void) => void;
}) {
  const stack = usePageStack();
  const button = useRef<HTMLButtonElement>(null);
  const open = async () => {
    const anchor = button.current;
    const items = menuItemsOf(actions());
    // With nothing to offer, no menu comes and `onOpened` isn't called.
    if (!anchor || items.length === 0) return;
    onOpened();
    const action = await showMenu(stack, { anchor, label, items });
    // The menu may have stood for long: once the button has left the page, the choice is dropped.
    if (anchor.isConnected) action?.onSelected();
  };
  return (
    <IconButton
      ref={(element) => {
        button.current = element;
        // This inline ref runs anew with each drawing, so `opener` gets the newest `open`.
        opener?.(() => void open());
      }}
      icon={icon}
      label={label}
      aria-haspopup="menu"
      onClick={() => void open()}
    />
  );
}

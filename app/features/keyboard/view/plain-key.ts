/** Typing, and controls that are moved with the arrows themselves. */
const reserved = 'input, textarea, select, [contenteditable], [aria-haspopup], [role=menu], [role=listbox]';

/** A key that nobody else has a use for: no modifier is held, and the focus is not in a text field or a menu. */
export function isPlainKey(event: KeyboardEvent): boolean {
  const { ctrlKey, metaKey, altKey, shiftKey, defaultPrevented, isComposing } = event;
  if (ctrlKey || metaKey || altKey || shiftKey || defaultPrevented || isComposing) return false;
  return !document.activeElement?.closest(reserved);
}

/** A dialog, sheet or menu lies over the page. */
export function isPageCovered(): boolean {
  const cover = ':is([data-kind=dialog], [data-kind=sheet], [data-kind=menu]):not([inert])';
  return document.querySelector(cover) !== null;
}

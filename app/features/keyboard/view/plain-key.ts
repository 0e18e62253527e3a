const typing = 'input:not([type=checkbox], [type=radio]), textarea, select, [contenteditable]';
const menus = '[aria-haspopup=menu], [aria-haspopup=listbox], [role=menu], [role=listbox]';

/** A key that nobody else has a use for: no modifier is held, and the focus is not in a text field or a menu. */
export function isPlainKey(event: KeyboardEvent): boolean {
  const { key, ctrlKey, metaKey, altKey, shiftKey, defaultPrevented, isComposing } = event;
  if (ctrlKey || metaKey || altKey || shiftKey || defaultPrevented || isComposing) return false;
  const focused = document.activeElement;
  const choosesByArrows = focused?.matches('[type=radio]') === true && key.startsWith('Arrow');
  return !choosesByArrows && !focused?.closest(`${typing}, ${menus}`);
}

/** A dialog, sheet or menu lies over the page. */
export function isPageCovered(): boolean {
  const cover = ':is([data-kind=dialog], [data-kind=sheet], [data-kind=menu]):not([inert])';
  return document.querySelector(cover) !== null;
}

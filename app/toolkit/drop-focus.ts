/** Takes the focus from wherever it is, and the phone's keyboard away with it. */
export function dropFocus(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

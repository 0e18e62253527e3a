/** Blurs a text field, which puts the phone's keyboard away. Whoever is on a button stays there. */
export function dropFocus(): void {
  const { activeElement: focused } = document;
  if (focused instanceof HTMLElement && focused.matches(':read-write')) focused.blur();
}

/** Moves the focus to the beginning of `place`: screen readers say its `name` and go on from there, and so do keys. */
export function readFrom(place: HTMLElement, name: string): void {
  // Whoever is there already hears the new name, too: it is only said with the focus.
  if (place === document.activeElement) place.blur();
  place.tabIndex = -1;
  place.style.outline = 'none'; // there is nothing to press
  if (place.matches('div:not([role])')) place.setAttribute('role', 'group');
  // Only with the focus: the same place may hold something else later.
  place.ariaLabel = name;
  const forget = () => {
    place.ariaLabel = null;
  };
  place.addEventListener('blur', forget, { once: true });
  place.focus({ preventScroll: true });
}

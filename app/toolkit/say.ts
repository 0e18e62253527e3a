/** Long enough to notice the place before something stands there, and for the focus, whose name would cut it off. */
const noticedMs = 150;
/** Whoever reads the page from top to bottom does not find it at its end later. */
const forgottenMs = 4000;

let place: HTMLElement | undefined;
let next: ReturnType<typeof setTimeout> | undefined;
let latest = '';

/**
 * Live region: screen readers say `text`, also when it is what they said last. For what everybody else sees at once,
 * such as the new quantity above a button that keeps the focus.
 */
export function say(text: string): void {
  place ??= addPlace();
  latest = text;
  write('');
  clearTimeout(next);
  next = setTimeout(() => {
    write(text);
    next = setTimeout(() => {
      latest = '';
      write('');
    }, forgottenMs);
  }, noticedMs);
}

/** `text` has just been said, or is part of what will be in a moment. */
export function isBeingSaid(text: string): boolean {
  return latest.includes(text);
}

function write(text: string): void {
  if (place) place.textContent = text;
}

function addPlace(): HTMLElement {
  const place = document.createElement('div');
  place.setAttribute('role', 'status');
  place.style.cssText =
    'position: fixed; inline-size: 1px; block-size: 1px; overflow: clip; clip-path: inset(50%)';
  document.body.append(place);
  return place;
}

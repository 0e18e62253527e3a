/** The click of a lifted finger comes within this time, or never. */
const clickMs = 100;

/**
 * Suppresses the click that follows the press under way, wherever the pointer is lifted: neither what was pressed
 * hears of it nor what has appeared below meanwhile.
 */
export function swallowClick(): void {
  const wait = new AbortController();
  const options = { capture: true, signal: wait.signal };
  const stop = () => wait.abort();
  window.addEventListener(
    'click',
    (event) => {
      event.preventDefault();
      event.stopPropagation();
      stop();
    },
    options,
  );
  window.addEventListener('pointerdown', stop, options);
  for (const type of ['pointerup', 'pointercancel']) {
    window.addEventListener(type, () => setTimeout(stop, clickMs), options);
  }
}

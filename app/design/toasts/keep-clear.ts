/** What `toast-host.module.css` leaves free below a message that stands aside. */
const usualRoom = 88;
const gap = 12;

/**
 * Keeps a message that stands at the foot of the screen above the buttons there, on whatever page it finds
 * itself: pages open in steps, so it looks again until the returned function is called.
 */
export function keepClear(card: HTMLElement): () => void {
  const place = () => {
    const room = Math.max(0, footHeight() + gap - usualRoom);
    card.style.marginBlockEnd = room === 0 ? '' : `${room}px`;
  };
  place();
  const timer = setInterval(place, 150);
  return () => {
    clearInterval(timer);
    card.style.marginBlockEnd = '';
  };
}

/**
 * The foot of a page begins where the part that scrolls ends, not at the end of a card that floats over it.
 * Only a dialog as large as the screen has one too.
 */
function footHeight(): number {
  const parts = document.elementsFromPoint(innerWidth / 2, innerHeight * 0.4);
  const dialog = parts[0]?.closest('[role$=dialog]');
  if (dialog && dialog.clientHeight < innerHeight) return 0;
  let height = 0;
  for (const part of parts) {
    const { top, bottom } = part.getBoundingClientRect();
    const { position, overflowY } = getComputedStyle(part);
    const isScroller = /auto|scroll/.test(overflowY) && position !== 'fixed';
    if (isScroller && bottom - top > innerHeight / 4) height = Math.max(height, innerHeight - bottom);
  }
  return height;
}

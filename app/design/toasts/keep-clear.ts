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

/** The foot of a page begins where the part that scrolls ends. Only a dialog as large as the screen has one too. */
function footHeight(): number {
  const middle = document.elementFromPoint(innerWidth / 2, innerHeight * 0.4);
  const dialog = middle?.closest('[role$=dialog]');
  if (dialog && dialog.clientHeight < innerHeight) return 0;
  let height = 0;
  for (let part = middle; part; part = part.parentElement) {
    const { top, bottom } = part.getBoundingClientRect();
    const isScroller = /auto|scroll/.test(getComputedStyle(part).overflowY);
    if (isScroller && bottom - top > innerHeight / 4) height = Math.max(height, innerHeight - bottom);
  }
  return height;
}

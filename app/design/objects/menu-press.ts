interface Point {
  readonly x: number;
  readonly y: number;
}

const holdMs = 500;
/** A finger that goes farther than this wants something else. */
const slop = 18;
/** The click of a lifted finger comes within this time, or never. */
const clickMs = 100;

/** Presses that an inner view has taken. */
const taken = new WeakSet<Event>();

/**
 * Follows a press from its beginning and calls `open` where a finger has rested for half a second, or where
 * the second mouse button is let go. Nothing is left behind when the press turns out to be something else.
 */
export function followMenuPress(
  down: PointerEvent,
  { longPress, open }: { longPress: boolean; open: (point: Point) => void },
): void {
  const isMouse = down.pointerType === 'mouse';
  const isWanted = isMouse ? down.button === 2 : longPress && down.isPrimary;
  if (!isWanted || taken.has(down)) return;
  taken.add(down);

  const press = new AbortController();
  const end = () => press.abort();
  const on = (type: 'pointerdown' | 'pointermove' | 'pointerup', listener: (event: PointerEvent) => void) =>
    window.addEventListener(type, listener, { capture: true, signal: press.signal });
  on('pointerdown', end);
  on('pointermove', ({ clientX, clientY }) => {
    if (Math.hypot(clientX - down.clientX, clientY - down.clientY) > slop) end();
  });
  on('pointerup', ({ clientX, clientY }) => {
    end();
    if (isMouse) open({ x: clientX, y: clientY });
  });
  window.addEventListener('pointercancel', end, { capture: true, signal: press.signal });

  if (isMouse) return;
  const timer = setTimeout(() => {
    end();
    swallowClick();
    open({ x: down.clientX, y: down.clientY });
  }, holdMs);
  press.signal.addEventListener('abort', () => clearTimeout(timer));
}

/** The finger is still down; lifting it must not press what has just appeared under it. */
function swallowClick(): void {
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

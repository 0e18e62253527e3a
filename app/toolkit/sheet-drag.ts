/** How far, of its own size, or how fast (points a millisecond) a sheet must be pushed to close. */
const farEnough = 0.35;
const fastEnough = 0.5;

interface Finger {
  readonly x: number;
  readonly y: number;
  readonly target: Element;
  /** Whether the sheet follows it; undecided until it has moved. */
  follows: boolean | undefined;
  offset: number;
  /** The last positions with their times, for the speed at the end. */
  trail: { offset: number; at: number }[];
}

export interface SheetDragOptions {
  /** The way out: down, or towards a side of the screen. */
  readonly towards: 'down' | 'left' | 'right';
  /** Whether the sheet will be closed; if not, it slides back. */
  readonly close: () => boolean;
  readonly moved: (share: number) => void;
}

/**
 * Lets a finger push a sheet out of the screen. What scrolls inside comes first: the sheet follows only
 * where nothing is left to scroll in that direction.
 */
export function dragSheet(sheet: HTMLElement, { towards, close, moved }: SheetDragOptions): () => void {
  const isVertical = towards === 'down';
  const sign = towards === 'left' ? -1 : 1;
  let finger: Finger | undefined;
  const size = () => (isVertical ? sheet.offsetHeight : sheet.offsetWidth);

  const place = (offset: number) => {
    sheet.style.translate = offset === 0 ? '' : isVertical ? `0 ${offset}px` : `${offset * sign}px 0`;
    moved(offset / size());
  };

  const start = (event: TouchEvent) => {
    const touch = event.touches[0];
    if (event.touches.length > 1 || !touch || !(event.target instanceof Element)) {
      if (finger?.follows) settle(false);
      finger = undefined;
      return;
    }
    finger = {
      x: touch.clientX,
      y: touch.clientY,
      target: event.target,
      follows: undefined,
      offset: 0,
      trail: [],
    };
  };

  const move = (event: TouchEvent) => {
    const touch = event.touches[0];
    if (!finger || !touch || finger.follows === false) return;
    const [x, y] = [touch.clientX - finger.x, touch.clientY - finger.y];
    const [along, across] = isVertical ? [y, x] : [x * sign, y];
    finger.follows ??=
      along > Math.abs(across) && event.cancelable && !scrollsBack(finger.target, sheet, towards);
    if (!finger.follows) return;
    event.preventDefault();
    finger.offset = Math.max(0, along);
    finger.trail = [...finger.trail.slice(-4), { offset: finger.offset, at: event.timeStamp }];
    place(finger.offset);
  };

  const end = (event: TouchEvent) => {
    if (finger?.follows) {
      const before = finger.trail[0];
      const speed = before ? (finger.offset - before.offset) / Math.max(1, event.timeStamp - before.at) : 0;
      settle(event.type === 'touchend' && (finger.offset > size() * farEnough || speed > fastEnough));
    }
    finger = undefined;
  };

  /** The closing animation goes on from where the finger left the sheet. */
  const settle = (leaves: boolean) => {
    if (leaves && close()) return;
    const from = sheet.style.translate;
    place(0);
    sheet.animate({ translate: [from, '0'] }, { duration: 200, easing: 'cubic-bezier(0.05, 0.7, 0.1, 1)' });
  };

  const stop = new AbortController();
  const { signal } = stop;
  sheet.addEventListener('touchstart', start, { passive: true, signal });
  sheet.addEventListener('touchmove', move, { passive: false, signal });
  sheet.addEventListener('touchend', end, { signal });
  sheet.addEventListener('touchcancel', end, { signal });
  return () => stop.abort();
}

/** Whether something between the touched element and the sheet still has a way to scroll back. */
function scrollsBack(touched: Element, sheet: Element, towards: SheetDragOptions['towards']): boolean {
  for (let element: Element | null = touched; element; element = element.parentElement) {
    const { overflowX, overflowY } = getComputedStyle(element);
    if (towards === 'down') {
      if (element.scrollTop > 0 && overflowY !== 'visible') return true;
    } else if (overflowX !== 'visible' && overflowX !== 'clip' && element.scrollWidth > element.clientWidth) {
      return true;
    }
    if (element === sheet) return false;
  }
  return false;
}

/** How far, of its own size, or how fast (points a millisecond) a sheet must be pushed to close. */
const farEnough = 0.35;
const fastEnough = 0.5;

export interface SheetDragOptions {
  /** The way out. */
  readonly towards: 'down' | 'left' | 'right';
  /**
   * Down to this height, in points, a finger makes the sheet lower before it pushes it out, and higher as far
   * as its style allows. Without it the sheet keeps its height.
   */
  readonly leastHeight?: (() => number) | undefined;
  /** The sheet follows a finger out of the screen; 1 is outside. */
  readonly moved: (share: number) => void;
  readonly animated: boolean;
  /** Answers whether the sheet closes; if not, it slides back. */
  readonly close: () => boolean;
}

interface Finger {
  readonly x: number;
  readonly y: number;
  readonly target: Element;
  readonly height: number;
  /** What the movement means; undecided until there is one. */
  use: 'push' | 'resize' | 'none' | undefined;
  pushed: number;
  /** The last positions with their times, for the speed at the end. */
  trail: readonly { readonly pushed: number; readonly at: number }[];
}

/**
 * Lets a finger push a sheet out of the screen. What scrolls inside comes first: the sheet follows only
 * where nothing is left to scroll in that direction.
 */
export function dragSheet(sheet: HTMLElement, options: SheetDragOptions): () => void {
  const { towards, leastHeight, moved, animated, close } = options;
  let finger: Finger | undefined;
  const size = () => (towards === 'down' ? sheet.offsetHeight : sheet.offsetWidth);

  const place = (pushed: number) => {
    const x = { down: 0, left: -pushed, right: pushed }[towards];
    sheet.style.translate = pushed === 0 ? '' : `${x}px ${towards === 'down' ? pushed : 0}px`;
    moved(pushed / size());
  };

  const decide = ({ target, height }: Finger, along: number, across: number): Finger['use'] => {
    if (Math.abs(along) <= Math.abs(across)) return 'none';
    if (along < 0) return leastHeight && canGrow(sheet) ? 'resize' : 'none';
    if (scrollsBack(target, sheet, towards)) return 'none';
    return leastHeight && height > leastHeight() ? 'resize' : 'push';
  };

  const start = ({ touches, target }: TouchEvent) => {
    const touch = touches[0];
    if (finger?.use === 'push') settle(false);
    finger = undefined;
    if (touches.length > 1 || !touch || !(target instanceof Element)) return;
    const { clientX: x, clientY: y } = touch;
    finger = { x, y, target, height: sheet.offsetHeight, use: undefined, pushed: 0, trail: [] };
  };

  const move = (event: TouchEvent) => {
    const touch = event.touches[0];
    if (!finger || !touch) return;
    const [x, y] = [touch.clientX - finger.x, touch.clientY - finger.y];
    const along = { down: y, left: -x, right: x }[towards];
    // Once the browser scrolls, it no longer lets go.
    finger.use ??= event.cancelable ? decide(finger, along, towards === 'down' ? x : y) : 'none';
    if (finger.use === 'none') return;
    event.preventDefault();
    if (finger.use === 'resize') {
      sheet.style.blockSize = `${Math.max(leastHeight?.() ?? 0, finger.height - along)}px`;
      return;
    }
    finger.pushed = Math.max(0, along);
    finger.trail = [...finger.trail.slice(-4), { pushed: finger.pushed, at: event.timeStamp }];
    place(finger.pushed);
  };

  const end = (event: TouchEvent) => {
    if (finger?.use === 'push') {
      const before = finger.trail[0] ?? { pushed: 0, at: 0 };
      const speed = (finger.pushed - before.pushed) / Math.max(1, event.timeStamp - before.at);
      settle(event.type === 'touchend' && (finger.pushed > size() * farEnough || speed > fastEnough));
    }
    finger = undefined;
  };

  /** A closing animation goes on from where the finger left the sheet. */
  const settle = (leaves: boolean) => {
    if (leaves && close()) return;
    const from = sheet.style.translate;
    place(0);
    if (animated)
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

function canGrow(sheet: HTMLElement): boolean {
  const height = sheet.offsetHeight;
  sheet.style.blockSize = `${height + 1}px`;
  return sheet.offsetHeight > height;
}

/** Whether something between the touched element and the sheet still scrolls against the way out. */
function scrollsBack(touched: Element, sheet: Element, towards: SheetDragOptions['towards']): boolean {
  for (let element: Element | null = touched; element; element = element.parentElement) {
    if (towards === 'down' ? element.scrollTop > 0 : scrollsSideways(element)) return true;
    if (element === sheet) return false;
  }
  return false;
}

function scrollsSideways(element: Element): boolean {
  const { overflowX } = getComputedStyle(element);
  return (overflowX === 'auto' || overflowX === 'scroll') && element.scrollWidth > element.clientWidth;
}

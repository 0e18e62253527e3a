/** Auto-scroll begins this close to the edge of the scrolling area, in points. */
const edge = 48;
const fastestScroll = 12;

/**
 * Drag and drop for the rows of a list. The other rows make room meanwhile; the list itself is reordered only by
 * `onDrop`, which gets both places.
 */
export class PhotoRowDrag {
  private readonly _onDrop: (from: number, to: number) => void;
  private _stop: (() => void) | undefined;

  constructor(onDrop: (from: number, to: number) => void) {
    this._onDrop = onDrop;
  }

  /** The list is gone: nothing is dropped. */
  cancel(): void {
    this._stop?.();
  }

  /** A pointer has taken hold of a row's handle. */
  start({ pointerId, clientY, button }: PointerEvent, handle: HTMLElement): void {
    const row = handle.closest('li');
    const list = row?.parentElement;
    if (this._stop || button !== 0 || !row || !list) return;
    const rows = [...list.children].filter((child) => child instanceof HTMLElement);
    const from = rows.indexOf(row);
    const places = rows.map(({ offsetTop, offsetHeight }) => ({ top: offsetTop, height: offsetHeight }));
    const gap = Number.parseFloat(getComputedStyle(list).rowGap) || 0;
    const scroller = scrollerOf(list);
    const scrolledBefore = scroller.scrollTop;
    const room = (places[from]?.height ?? 0) + gap;
    let pointer = clientY;
    let to = from;
    let frame = 0;

    const place = () => {
      const way = pointer - clientY + scroller.scrollTop - scrolledBefore;
      const held = places[from];
      if (!held) return;
      // Another row makes room as soon as half of it is covered.
      const isCovered = (at: number) => {
        const { top, height } = places[at] ?? held;
        const middle = top + height / 2;
        return at > from ? held.top + held.height + way > middle : held.top + way < middle;
      };
      to = from;
      while (to >= from && to + 1 < places.length && isCovered(to + 1)) to++;
      while (to <= from && to > 0 && isCovered(to - 1)) to--;
      for (const [at, other] of rows.entries()) {
        const isPassed = at > from ? at <= to : at >= to;
        const aside = isPassed ? Math.sign(from - at) * room : 0;
        other.style.translate = `0 ${at === from ? way : aside}px`;
      }
    };
    const scroll = () => {
      const { top, bottom } = scroller.getBoundingClientRect();
      const beyond = Math.max(0, pointer - bottom + edge) - Math.max(0, top + edge - pointer);
      const step = Math.max(-1, Math.min(1, beyond / edge)) * fastestScroll;
      if (step !== 0) {
        scroller.scrollTop += step;
        place();
      }
      frame = requestAnimationFrame(scroll);
    };

    // Whoever drags the row knows already what the handle is for.
    const { tooltip } = handle.dataset;
    delete handle.dataset.tooltip;

    const listening = new AbortController();
    const { signal } = listening;
    const stop = () => {
      listening.abort();
      cancelAnimationFrame(frame);
      delete list.dataset.dragging;
      delete row.dataset.held;
      if (tooltip) handle.dataset.tooltip = tooltip;
      for (const other of rows) other.style.translate = '';
      this._stop = undefined;
    };
    const listen = (type: 'pointermove' | 'pointerup' | 'pointercancel', act: (y: number) => void) =>
      window.addEventListener(
        type,
        (event) => {
          if (event.pointerId === pointerId) act(event.clientY);
        },
        { signal },
      );
    listen('pointermove', (y) => {
      pointer = y;
      place();
    });
    listen('pointerup', () => {
      stop();
      this._onDrop(from, to);
    });
    listen('pointercancel', stop);
    list.dataset.dragging = '';
    row.dataset.held = '';
    frame = requestAnimationFrame(scroll);
    this._stop = stop;
  }
}

function scrollerOf(element: HTMLElement): Element {
  for (let around = element.parentElement; around; around = around.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(around).overflowY)) return around;
  }
  return document.documentElement;
}

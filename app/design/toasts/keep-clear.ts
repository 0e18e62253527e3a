import { afterFrame } from '../../toolkit/frames.ts';
import { lookWhileMoving } from './look-while-moving.ts';
import { focusWithin, touchedWithin } from './touched-control.ts';

/** What `toast-layer.module.css` leaves free below a message that stands aside. */
const usualRoom = 88;
const gap = 12;
/** As high is a message with a button, which each may become. */
const fullHeight = 98;

/** What no message lies over when it comes: the search, an offer, what has become of an order, and a product. */
const inUse = '[type=search], [data-part=offer], [data-part=outcome], [data-product]';
/** What is pressed again and again, as a quantity's plus: no message lies over that either, wherever it stands. */
const repeated = '[data-repeats]';

/** Whether the card, which comes up at the head of the screen, lies over what is in use there, or was just touched. */
export function coversUsed(card: HTMLElement): boolean {
  const { top, bottom, height } = card.getBoundingClientRect();
  const below = [top + gap, bottom - gap].flatMap(partsAt);
  if (below.some((part) => part.matches(inUse))) return true;
  // A line that leaves its list draws the next ones up to where the card is.
  if (document.querySelector('[data-leaving]')) return true;
  return touchedWithin(card, { top, bottom: top + Math.max(height, fullHeight) }) !== undefined;
}

/** Calls `covered` once the focus comes to lie below the card, until the returned function is called. */
export function keepFocusInSight(card: HTMLElement, covered: () => void): () => void {
  return lookWhileMoving(() => {
    if (focusWithin(card, card.getBoundingClientRect())) covered();
  });
}

/**
 * Keeps a message that stands aside off what is touched: above the buttons at the foot of the screen, beside a menu
 * that is open, and above the control that was just used. What surrounds it comes in steps, so it looks again whenever
 * something moves, until the returned function is called. A message from before a menu waits behind it when there is
 * no room for both: `onHidden` is told so. Without that it is about what is open, and stays in sight.
 */
export function keepClear(card: HTMLElement, onHidden?: (isHidden: boolean) => void): () => void {
  const place = () => {
    const room = roomBeside(card) ?? (onHidden ? undefined : roomOnPage(card));
    // Nobody overlooks an error.
    const isHidden = room === undefined && card.dataset.kind !== 'error';
    card.style.visibility = isHidden ? 'hidden' : '';
    onHidden?.(isHidden);
    const more = (room ?? usualRoom) - usualRoom;
    card.style.setProperty('--lift', `${more}px`);
  };
  place();
  afterFrame(place);
  const stopLooking = lookWhileMoving(place);
  return () => {
    stopLooking();
    card.style.removeProperty('--lift');
    card.style.visibility = '';
    onHidden?.(false);
  };
}

/** How far above the foot of the screen the card lies. */
function roomOnPage(card: HTMLElement): number {
  // A large message over a high foot stays on the screen.
  const most = Math.max(innerHeight - card.offsetHeight - gap, gap);
  const room = Math.min(Math.max(footHeight() + gap, usualRoom), most);
  const bottom = innerHeight - room;
  const span = { top: bottom - card.offsetHeight, bottom };
  const used = touchedWithin(card, span) ?? repeatedWithin(span) ?? outcomeWithin(span);
  const free = used && hasRoomAbove(card, used) ? innerHeight - used.top + gap : room;
  // Whoever uses keys must see where she is, whatever else is covered for that.
  const coversFocus = (room: number) =>
    focusWithin(card, { top: innerHeight - room - card.offsetHeight, bottom: innerHeight - room });
  return [free, room, usualRoom].find((room) => !coversFocus(room)) ?? free;
}

/** The order's number and what has become of it: on a low screen they reach down to the message. */
function outcomeWithin(span: { readonly top: number; readonly bottom: number }) {
  const outcome = document.querySelector('[data-part=outcome]');
  const name = outcome?.querySelector('h2');
  if (!outcome || !name?.checkVisibility({ visibilityProperty: true, checkVisibilityCSS: true }))
    return undefined;
  const { top } = name.getBoundingClientRect();
  const { bottom } = outcome.getBoundingClientRect();
  return top < span.bottom && bottom > span.top ? { top, bottom } : undefined;
}

function repeatedWithin(span: { readonly top: number; readonly bottom: number }): DOMRect | undefined {
  // They are on their way to where the line before them was.
  if (document.querySelector('[data-leaving]')) return undefined;
  return Array.from(document.querySelectorAll(repeated), (part) =>
    part.checkVisibility({ checkVisibilityCSS: true }) ? part.getBoundingClientRect() : undefined,
  ).find((place) => place && place.top < span.bottom && place.bottom > span.top);
}

/** The same beside a menu or a sheet, if there is a place for it. */
function roomBeside(card: HTMLElement): number | undefined {
  const surface = document.querySelector<HTMLElement>(':not([inert]) > [data-part=surface]');
  if (!surface || isWholeScreen(surface)) return roomOnPage(card);
  // Where it comes to rest: it may still grow or slide.
  const { offsetTop: top, offsetHeight: height } = surface;
  if (innerHeight - usualRoom - card.offsetHeight >= top + height + gap) return usualRoom;
  return hasRoomAbove(card, { top }) ? innerHeight - top + gap : undefined;
}

function hasRoomAbove(card: HTMLElement, { top }: { readonly top: number }): boolean {
  return top >= card.offsetHeight + 2 * gap;
}

function isWholeScreen({ offsetWidth, offsetHeight }: HTMLElement): boolean {
  return offsetWidth >= innerWidth && offsetHeight >= innerHeight;
}

/**
 * The foot of a page begins where the part that scrolls ends, not at the end of a card that floats over it. An offer
 * stands there until it is answered.
 */
function footHeight(): number {
  const offer = document.querySelector('[data-part=offer]');
  const isOffered = offer?.checkVisibility({ checkVisibilityCSS: true }) === true;
  let height = offer && isOffered ? innerHeight - offer.getBoundingClientRect().top : 0;
  for (const part of partsAt(innerHeight * 0.4)) {
    const { top, bottom } = part.getBoundingClientRect();
    const { position, overflowY } = getComputedStyle(part);
    const isScroller = /auto|scroll/.test(overflowY) && position !== 'fixed';
    if (isScroller && bottom - top > innerHeight / 4) height = Math.max(height, innerHeight - bottom);
  }
  return height;
}

/** Of the page that is on its way, too, which can't be touched yet: a message must not follow it in steps. */
function partsAt(y: number): readonly Element[] {
  const coming = document.querySelector<HTMLElement>('[data-kind=page]:not([inert])');
  const isUntouchable = coming !== null && getComputedStyle(coming).pointerEvents === 'none';
  if (isUntouchable) coming.style.pointerEvents = 'auto';
  const parts = document.elementsFromPoint(innerWidth / 2, y);
  if (isUntouchable) coming.style.pointerEvents = '';
  return isUntouchable ? parts.filter((part) => coming.contains(part)) : parts;
}

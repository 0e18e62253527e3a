/*
 * Turns the page on the screen into a short JSON text of boxes, paints and words, and stores it
 * for the next start. `keepLastLook` has `partsOf` walk the elements from the outside in; that
 * asks `surfaceOf`, `textOf` and `hintOf` for what each one shows. Each distinct paint is written
 * once, and the parts refer to it by its place in the list. The numbers come from the live layout,
 * so the page must be mounted and laid out when this runs.
 */
import type { Preferences } from '../../../platform/platform.ts';
import { lastLookKey, presentScreen, type ShownPart } from './last-look.ts';

/** A longer text would not travel with the page (see `longestText` of the host). */
const longest = 4096;
const transparent = 'rgba(0, 0, 0, 0)';

/**
 * Keeps how the store looks now for its next start. What there is no room for is left out, beginning at the
 * bottom, but never the `bar` there.
 */
export function keepLastLook(preferences: Preferences, page: Element, bar: Element | null): void {
  // Filled by `write` as parts are turned into text, so both lists of parts must be written before
  // `look` is first called.
  const styles: string[] = [];
  // A part becomes [x, y, width, height, place of its paint, text]. A part without a style gets
  // -1, where a reader finds no paint and so takes it for the logo.
  const write = ({ box, style, text }: ShownPart) => {
    const paint = style && shorten(JSON.stringify(style));
    if (paint && !styles.includes(paint)) styles.push(paint);
    return JSON.stringify([
      ...box,
      paint ? styles.indexOf(paint) : -1,
      ...(text === undefined ? [] : [text]),
    ]);
  };
  const below = bar ? partsOf(bar).map(write) : [];
  const above = partsOf(page, bar).map(write);
  // The paints and parts are JSON already, so they are joined by commas as they stand; to
  // stringify them again would put them in quotes.
  const look = () =>
    `{"screen":${JSON.stringify(presentScreen())},"styles":[${styles}],"parts":[${[...above, ...below]}]}`;
  // Dropping parts leaves `styles` as it is, so the places that the remaining parts refer to stay
  // right.
  while (look().length > longest && above.length > 0) above.pop();
  // Writes only what differs from the stored look.
  if (look() !== preferences.getString(lastLookKey)) void preferences.setString(lastLookKey, look());
}

/** Says the same in fewer letters: those that the browser gives are many. */
function shorten(paint: string): string {
  // Turns "rgb(255, 136, 0)" into "#ff8800". After the three groups, `replaceAll` also passes the
  // offset and the whole text, which `slice` cuts off. Colours with an alpha begin with "rgba("
  // and are left as they are.
  const hex = (_: string, ...parts: string[]) =>
    `#${parts
      .slice(0, 3)
      .map((part) => Number(part).toString(16).padStart(2, '0'))
      .join('')}`;
  return paint
    .replaceAll(/rgb\((\d+), (\d+), (\d+)\)/g, hex)
    .replaceAll('YekanBakh, sans-serif', 'var(--font)');
}

/** What is seen of an element, the lowest first. `radius` is how an element around it cuts its corners. */
function partsOf(element: Element, without?: Element | null, radius?: string): readonly ShownPart[] {
  const place = element.getBoundingClientRect();
  const isOnScreen =
    place.bottom > 0 && place.top < innerHeight && place.right > 0 && place.left < innerWidth;
  const isVisible = element.checkVisibility({ opacityProperty: true, visibilityProperty: true });
  // An element that is left out takes everything inside it along. The bar is skipped here because
  // it is written on its own.
  if (element === without || !isOnScreen || !isVisible) return [];

  const look = getComputedStyle(element);
  const box = boxOf(place.x, place.y, place.width, place.height);
  // The icon's name is what follows the "#" in the address that its `use` points to; a drawing
  // without one leaves no part.
  if (element instanceof SVGElement) {
    const icon = element.querySelector('use')?.getAttribute('href')?.split('#')[1];
    return icon ? [{ box, style: { color: look.color }, text: `#${icon}` }] : [];
  }
  // An element whose content is replaced by a picture is kept without a style, which is the sign
  // for the logo.
  if (look.content.startsWith('url')) return [{ box, style: undefined, text: undefined }];

  const ownRadius = look.borderRadius === '0px' ? undefined : look.borderRadius;
  const style = surfaceOf(element, look);
  const corners = ownRadius ?? radius;
  const surface = style
    ? [{ box, style: corners ? { ...style, borderRadius: corners } : style, text: undefined }]
    : [];
  if (element instanceof HTMLInputElement) return [...surface, hintOf(element, place, look)];
  // An element with words of its own is kept as one text, including the words of elements inside
  // it. So only its icons are visited further; the other children would draw their words twice.
  const hasText = [...element.childNodes].some((node) => node instanceof Text && node.data.trim() !== '');
  const inside = hasText
    ? [...element.children].filter((child) => child instanceof SVGElement)
    : element.children;
  // An element that lets its content overflow cuts nothing, so its children get the radius from
  // further out and not its own.
  const cut = look.overflow === 'visible' ? radius : corners;
  // Later parts are painted over earlier ones, so the surface comes first, then the words, then
  // what lies inside.
  return [
    ...surface,
    ...(hasText ? [textOf(element, place, look)] : []),
    ...[...inside].flatMap((child) => partsOf(child, without, cut)),
  ];
}

function surfaceOf(element: Element, look: CSSStyleDeclaration): Record<string, string> | undefined {
  if (element instanceof HTMLCanvasElement) return { background: averageColor(element) };
  const { backgroundColor, backgroundImage, borderTopWidth, borderTopColor, boxShadow } = look;
  const hasBorder = borderTopWidth !== '0px' && borderTopColor !== transparent;
  // A background image comes after the colour and replaces it, as both go by the same key. The top
  // edge speaks for the border on all four sides.
  const surface = {
    ...(backgroundColor !== transparent && { background: backgroundColor }),
    ...(backgroundImage !== 'none' && { background: backgroundImage }),
    ...(hasBorder && { border: `${borderTopWidth} solid ${borderTopColor}` }),
    ...(boxShadow !== 'none' && { boxShadow }),
  };
  return Object.keys(surface).length > 0 ? surface : undefined;
}

/** Stands for a picture, which would take longer to come than the application. */
function averageColor(picture: HTMLCanvasElement): string {
  // Scales the picture down to 12 by 12 and takes the mean of those 144 pixels.
  const side = 12;
  const small = new OffscreenCanvas(side, side).getContext('2d', { willReadFrequently: true });
  if (!small || picture.width === 0 || picture.height === 0) return 'none';
  small.drawImage(picture, 0, 0, side, side);
  const { data } = small.getImageData(0, 0, side, side);
  // The data holds four bytes for each pixel: red, green, blue and alpha, so `at % 4` picks the
  // channel. With a mean alpha of 250 or less the picture counts as see-through and gets no
  // colour.
  const average = (channel: number) =>
    Math.round(data.reduce((sum, value, at) => (at % 4 === channel ? sum + value : sum), 0) / side ** 2);
  return average(3) > 250 ? `rgb(${average(0)} ${average(1)} ${average(2)})` : 'none';
}

/** The text wraps as it did when it gets the same width; its lines need not begin where the element does. */
function textOf(element: Element, place: DOMRect, look: CSSStyleDeclaration): ShownPart {
  const words = [...element.childNodes].filter((node) => !(node instanceof SVGElement));
  const range = document.createRange();
  range.setStartBefore(words[0] ?? element);
  range.setEndAfter(words.at(-1) ?? element);
  const lines = range.getBoundingClientRect();
  // The first rectangle is the first line. Letters are often lower than their line: with a line
  // height of 24 and letters of 18, 6 are spare, so the box begins 3 higher and a single line is
  // 24 high again. A line height of "normal" is no number and counts as 0.
  const [letters = lines] = range.getClientRects();
  const spare = Math.max(0, (Number.parseFloat(look.lineHeight) || 0) - letters.height);
  const top = lines.top - spare / 2;
  // Without an icon beside them, the words may use the whole width within the padding, which keeps
  // their alignment. With one, the box is as wide as the lines themselves.
  const isAlone = words.length === element.childNodes.length;
  const left = isAlone ? place.left + Number.parseFloat(look.paddingLeft) : lines.left;
  const right = isAlone ? place.right - Number.parseFloat(look.paddingRight) : lines.right;
  const height = Math.min(lines.height + spare, place.bottom - top);
  const { font, color, textAlign, direction } = look;
  // The width is rounded up: 101.2 becomes 102, since 101 could push the last word onto another
  // line.
  return {
    box: boxOf(left, top, Math.ceil(right - left), height),
    style: {
      font,
      color,
      ...(textAlign !== 'start' && { textAlign }),
      ...(direction === 'ltr' && { direction }),
    },
    text: range.toString(),
  };
}

/** An empty field says what belongs into it. */
function hintOf(field: HTMLInputElement, place: DOMRect, { font }: CSSStyleDeclaration): ShownPart {
  const { color, fontSize } = getComputedStyle(field, '::placeholder');
  // A line as high as the field puts the text in its middle.
  return {
    box: boxOf(place.x, place.y, place.width, place.height),
    style: { font, fontSize, lineHeight: `${place.height}px`, color },
    text: field.value || field.placeholder,
  };
}

function boxOf(...lengths: readonly [number, number, number, number]): ShownPart['box'] {
  return lengths.map(Math.round) as unknown as ShownPart['box'];
}

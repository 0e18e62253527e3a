import { textDirection } from '../../design/text/text-direction.ts';
import type { Box } from '../qr-codes/product-qr-artwork.ts';
import { type TextPiece, textLines, widthOf } from './text-lines.ts';

export interface CardTextOptions {
  readonly bold?: boolean;
  readonly family?: string;
  readonly maxLines?: number;
  /** Latin words in the font of codes. */
  readonly mixed?: boolean;
  readonly rightToLeft?: boolean;
}

const lineHeight = 1.2;
const sizeStep = 2;
const leastSize = 0.72;
const persianFont = 'YekanBakh';
export const codeFont = 'JetBrainsMono';

export function cardFont(size: number, { bold = false, family = persianFont }: CardTextOptions = {}): string {
  return `${bold ? 700 : 400} ${size}px ${family}, ${persianFont}, sans-serif`;
}

/** Draws a text into a box: smaller where it does not fit, and with an ellipsis where it does not fit even so. */
export function drawCardText(
  canvas: CanvasRenderingContext2D,
  text: string,
  box: Box,
  size: number,
  color: string,
  options: CardTextOptions = {},
): void {
  const { maxLines = 1, mixed = false, rightToLeft = true } = options;
  // A title without any Persian word is read from left to right, though it stands at the right like all others.
  const isForeign = mixed && textDirection(text) === 'ltr';
  const fontOf = ({ isLatin }: Pick<TextPiece, 'isLatin'>, points: number) =>
    cardFont(points, isLatin ? { ...options, family: codeFont } : options);
  const layOut = (points: number) => {
    const measure = (piece: TextPiece) => {
      canvas.font = fontOf(piece, points);
      return canvas.measureText(piece.text).width;
    };
    const { lines, isWhole } = textLines(text, { width: box.width, maxLines, mixed, measure });
    const height = lines.length * points * lineHeight;
    return { lines, measure, height, fits: isWhole && height <= box.height };
  };
  let points = size;
  let layout = layOut(points);
  while (!layout.fits && points - sizeStep >= size * leastSize) {
    points -= sizeStep;
    layout = layOut(points);
  }

  const { lines, measure, height } = layout;
  canvas.fillStyle = color;
  canvas.textBaseline = 'alphabetic';
  canvas.textAlign = 'left'; // of each piece, whatever its direction
  canvas.font = cardFont(points, options);
  const { fontBoundingBoxAscent: ascent, fontBoundingBoxDescent: descent } = canvas.measureText(text);
  const top = box.y + Math.max(0, (box.height - height) / 2);
  for (const [place, line] of lines.entries()) {
    const baseline = top + points * lineHeight * (place + ascent / (ascent + descent));
    let x = rightToLeft ? box.x + box.width : box.x;
    for (const piece of isForeign ? line.toReversed() : line) {
      const width = widthOf([piece], measure);
      if (rightToLeft) x -= width;
      canvas.direction = rightToLeft && !piece.isLatin && !isForeign ? 'rtl' : 'ltr';
      canvas.fillText(piece.text, x, baseline);
      if (!rightToLeft) x += width;
    }
  }
}

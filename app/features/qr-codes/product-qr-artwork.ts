import { type Bitmap2D, correction, generate, type Mode, mode } from 'lean-qr';
import { buildSettings } from '../../base/build-settings.ts';
import { encodeUtf8 } from '../../base/utf8.ts';
import type { VectorPicture } from './vector-picture.ts';

export interface Box {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** Where the modules of one drawing lie, in logical units. */
interface Grid {
  readonly cell: number;
  readonly offset: number;
  /** The side of the centre mark, in modules. */
  readonly mark: number;
  /** The first row and column of the square that is kept clear for the mark. */
  readonly start: number;
}

const shortLink = new RegExp(`^(https://${buildSettings.qrHost.replaceAll('.', '\\.')}/[pw]/)([0-9]{1,32})$`);
/** Modules that must stay empty around a code. */
const quietZone = 4;
const finderSide = 7;
/** From this version on the code is too fine to lose its centre. */
const firstWithoutMark = 7;

/** The QR code of a link in the shop's own drawing: rounded modules, and room for the shop's mark in small codes. */
export class ProductQrArtwork {
  private readonly _symbol: Bitmap2D;
  private readonly _hasMark: boolean;

  constructor(link: string) {
    this._symbol = generate(contentOf(link), { minCorrectionLevel: correction.H });
    this._hasMark = (this._symbol.size - 17) / 4 < firstWithoutMark;
  }

  /** The square of the mark inside a drawing; nothing for a code that has no room for one. */
  logoRect(rect: Box, density: number): Box | undefined {
    if (!this._hasMark) return undefined;
    const { cell, offset, mark, start } = this._grid(rect, density);
    const corner = offset + (start + 1) * cell;
    return { x: rect.x + corner, y: rect.y + corner, width: mark * cell, height: mark * cell };
  }

  /** `dark` is for a dark page; the modules are dark on light ground there too, or cameras would not read them. */
  paint(
    canvas: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D,
    rect: Box,
    dark: boolean,
    {
      density = 1,
      logo,
    }: {
      /** Device pixels in a logical unit: modules end on whole ones. */
      density?: number;
      logo?: VectorPicture | undefined;
    } = {},
  ): void {
    const { size } = this._symbol;
    const { cell, offset, mark, start } = this._grid(rect, density);
    const ground = dark ? '#e1f1ff' : '#ffffff';
    const ink = dark ? '#102338' : '#172d3d';
    const square = (column: number, row: number, modules: number, radius: number) => {
      canvas.beginPath();
      const side = modules * cell;
      canvas.roundRect(
        rect.x + offset + column * cell,
        rect.y + offset + row * cell,
        side,
        side,
        radius * cell,
      );
      canvas.fill();
    };

    canvas.fillStyle = ground;
    canvas.fillRect(rect.x, rect.y, rect.width, rect.height);
    const last = size - finderSide;
    const isFinder = (column: number, row: number) =>
      (column < finderSide && (row < finderSide || row >= last)) || (column >= last && row < finderSide);
    const isCleared = (place: number) => this._hasMark && place >= start && place <= start + mark + 1;
    canvas.fillStyle = ink;
    for (let row = 0; row < size; row++) {
      for (let column = 0; column < size; column++) {
        if (!this._symbol.get(column, row) || isFinder(column, row)) continue;
        if (!isCleared(row) || !isCleared(column)) square(column, row, 1, 0.13);
      }
    }
    for (const [column, row] of [
      [0, 0],
      [last, 0],
      [0, last],
    ] as const) {
      for (const ring of [0, 1, 2]) {
        canvas.fillStyle = ring === 1 ? ground : ink;
        square(column + ring, row + ring, finderSide - 2 * ring, ring === 0 ? 1.05 : 0.6);
      }
    }
    const place = this.logoRect(rect, density);
    if (logo && place) paintLogo(canvas, logo, place);
  }

  private _grid(rect: Box, density: number): Grid {
    const { size } = this._symbol;
    const side = Math.min(rect.width, rect.height) * density;
    const room = side / (size + 2 * quietZone);
    const cell = room >= 1 ? Math.floor(room) : room;
    const offset = Math.floor((side - size * cell) / 2);
    const mark = size < 29 ? 3 : 5;
    return {
      cell: cell / density,
      offset: offset / density,
      mark,
      start: Math.trunc((size - mark - 2) / 2),
    };
  }
}

function paintLogo(
  canvas: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D,
  { width, height, path }: VectorPicture,
  place: Box,
): void {
  canvas.save();
  canvas.translate(place.x, place.y);
  canvas.scale(place.width / width, place.height / height);
  canvas.fillStyle = '#007ca8';
  canvas.fill(new Path2D(path), 'evenodd');
  canvas.restore();
}

/** The digits of a short link take a third of the room when they are written as a number. */
function contentOf(link: string): Mode {
  const [, start = '', digits = ''] = shortLink.exec(link) ?? [];
  if (digits !== '') return mode.multi(mode.bytes(encodeUtf8(start)), mode.numeric(digits));
  if (/^[0-9]+$/.test(link)) return mode.numeric(link);
  if (/^[0-9A-Z $%*+\-./:]+$/.test(link)) return mode.alphaNumeric(link);
  const bytes = mode.bytes(encodeUtf8(link));
  // A reader takes bytes for Latin letters unless it is told otherwise.
  return /[^\0-\xff]/.test(link) ? mode.multi(mode.eci(26), bytes) : bytes;
}

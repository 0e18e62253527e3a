import sharp from 'sharp';
import { box, label, path, short } from './ink.ts';

/** The middle of the town, as latitude and longitude. */
const middle = { lat: 35.7, lon: 51.4 };
/** Metres around the earth at this latitude. */
const around = 40_075_017 * Math.cos((middle.lat * Math.PI) / 180);
/** Metres from one avenue to the next. */
const block = 800;
/** The town ends this many avenues from its middle. */
const townEnd = 9;
/** Twice what it is shown with, for sharp screens. */
const pixels = 512;

const colors = {
  land: '#f3f1ea',
  country: '#e9ecdd',
  park: '#cde6c0',
  water: '#a9d3ea',
  house: '#e4dfd3',
  edge: '#d6d0c3',
  street: '#ffffff',
  avenue: '#fbe3a2',
  word: '#7a7466',
};

export function isTile(zoom: number, x: number, y: number): boolean {
  const count = 2 ** zoom;
  return [zoom, x, y].every(Number.isSafeInteger) && zoom >= 0 && zoom <= 20 && x < count && y < count;
}

/** A square of a town that does not exist, in the usual numbering of web maps. */
export function drawTile(zoom: number, x: number, y: number): Promise<Buffer> {
  const size = around / 2 ** zoom;
  const left = (x / 2 ** zoom - 0.5 - middle.lon / 360) * around;
  const top = (y / 2 ** zoom - mercator(middle.lat)) * around;
  const content = new Town(left, top, size).draw();
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${pixels}" height="${pixels}" viewBox="${short(left)} ${short(top)} ${short(size)} ${short(size)}">${content}</svg>`;
  return sharp(Buffer.from(svg)).webp({ quality: 82, effort: 2 }).toBuffer();
}

function mercator(latitude: number): number {
  const angle = (latitude * Math.PI) / 180;
  return 0.5 - Math.log(Math.tan(Math.PI / 4 + angle / 2)) / (2 * Math.PI);
}

type Point = readonly [number, number];

/** The part of the town that one tile shows. Lengths are in metres, streets are numbered from the middle. */
class Town {
  private readonly _left: number;
  private readonly _top: number;
  private readonly _size: number;
  /** One point on the screen. */
  private readonly _point: number;

  constructor(left: number, top: number, size: number) {
    this._left = left;
    this._top = top;
    this._size = size;
    this._point = size / 256;
  }

  draw(): string {
    const { _left: left, _top: top, _size: size } = this;
    const isFar = size > 3000;
    return [
      box(left, top, size, size, 0, { fill: colors.country }),
      this._area(-townEnd, -townEnd, townEnd, townEnd, colors.land),
      ...this._blocks(),
      isFar ? '' : this._streets(size > 1500 ? 2 : 6, colors.edge, colors.street, 8),
      this._area(1.05, -1.95, 2.95, -0.05, colors.park),
      this._area(1.3, -0.8, 1.8, -0.3, colors.water),
      this._streets(1, '#e3c26b', colors.avenue, 22),
      isFar ? '' : this._names(),
    ].join('');
  }

  /** Streets wind a little, and never cross those beside them. */
  private _at(column: number, row: number): Point {
    let [x, y] = [column * block, row * block];
    for (let step = 0; step < 4; step++) {
      x = column * block + 70 * Math.sin(y / 900 + column * 0.5);
      y = row * block + 60 * Math.sin(x / 1100 + row * 0.6);
    }
    return [x, y];
  }

  /** The columns or rows that may be seen, in steps of a part of a block. */
  private _visible(from: number, parts: number): number[] {
    const first = Math.max(-townEnd, Math.floor(((from - 150) / block) * parts) / parts);
    const last = Math.min(townEnd, (from + this._size + 150) / block);
    const count = Math.max(0, Math.floor((last - first) * parts + 1.001));
    return Array.from({ length: count }, (_, step) => first + step / parts);
  }

  private _area(left: number, top: number, right: number, bottom: number, fill: string): string {
    const steps = 8;
    const side = (from: Point, to: Point) =>
      Array.from({ length: steps }, (_, step) =>
        this._at(from[0] + ((to[0] - from[0]) * step) / steps, from[1] + ((to[1] - from[1]) * step) / steps),
      );
    const corners: Point[] = [
      [left, top],
      [right, top],
      [right, bottom],
      [left, bottom],
    ];
    const outline = corners.flatMap((corner, at) => side(corner, corners[(at + 1) % 4] ?? corner));
    return path(`${line(outline)}Z`, { fill });
  }

  private _streets(parts: number, edge: string, fill: string, metres: number): string {
    const [columns, rows] = [this._visible(this._left, parts), this._visible(this._top, parts)];
    const [across, down] = [this._visible(this._left, 8), this._visible(this._top, 8)];
    const lines = [
      ...columns.map((column) => line(down.map((row) => this._at(column, row)))),
      ...rows.map((row) => line(across.map((column) => this._at(column, row)))),
    ].join('');
    if (!lines) return '';
    const wide = Math.max(metres, this._point * (parts === 1 ? 3.5 : 2));
    return (
      path(lines, { stroke: edge, line: wide + 2 * this._point }) + path(lines, { stroke: fill, line: wide })
    );
  }

  /** Squares of green, and from nearby the houses. */
  private _blocks(): string[] {
    const houses = this._size < 260;
    const parts = houses ? 6 : 1;
    return this._visible(this._left, parts).flatMap((column) =>
      this._visible(this._top, parts).map((row) => {
        const chance = hash(Math.round(column * 6), Math.round(row * 6));
        if (chance < 0.07) {
          const end = 1 / (houses ? 6 : 3);
          return this._area(column + 0.02, row + 0.02, column + end - 0.02, row + end - 0.02, colors.park);
        }
        return houses ? this._houses(column, row) : '';
      }),
    );
  }

  private _houses(column: number, row: number): string {
    const width = 1 / 6 / 4;
    return Array.from({ length: 8 }, (_, at) => {
      const left = column + (at % 4) * width + 0.012;
      const top = row + (at < 4 ? 0.015 : 1 / 12 + 0.006);
      const depth = 0.05 + 0.016 * hash(Math.round(left * 500), Math.round(top * 500));
      return this._area(left, top, left + width * 0.72, top + depth, colors.house);
    }).join('');
  }

  /** Avenues are numbered, so that two places can be told apart. */
  private _names(): string {
    const height = this._point * 7.5;
    return this._visible(this._left, 1)
      .flatMap((column) =>
        this._visible(this._top, 1).map((row) => {
          const [x, y] = this._at(column, row + 0.5);
          const [x2, y2] = this._at(column + 0.5, row);
          return (
            label(String(column + 20), x, y, height, colors.word) +
            label(String(row + 50), x2, y2, height, colors.word)
          );
        }),
      )
      .join('');
  }
}

function line(points: readonly Point[]): string {
  return points.map(([x, y], at) => `${at === 0 ? 'M' : 'L'}${short(x)} ${short(y)}`).join('');
}

/** The same number between 0 and 1 for the same place. */
function hash(a: number, b: number): number {
  const mixed = Math.imul(a * 374761393 + b * 668265263, 1274126177);
  return ((mixed ^ (mixed >>> 13)) >>> 0) / 2 ** 32;
}

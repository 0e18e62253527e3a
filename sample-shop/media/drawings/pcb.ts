/*
 * Draws a whole circuit board, front and back, from the options of a Look. pcb works out the area
 * left between header rows and pin names and passes it on: column places sockets at either end and
 * narrows it, fill spreads the other parts over what remains, and sprinkle drops tiny parts into
 * the gaps. The steps share two mutable values, the area and the list of taken rectangles, so
 * their order matters: fill needs the narrowed area and sprinkle the finished list. underside
 * draws the back, with the pins in reverse order.
 */
import { chance } from '../../catalog/chance.ts';
import type { Drawing } from '../drawing.ts';
import { box, disc, label, path, place, repeat, shade, short, textWidth } from '../ink.ts';
import type { Look } from '../look.ts';
import { boardColor } from './chips.ts';
import { chip, pcbPart } from './pcb-parts.ts';

const gold = '#d9b25f';
const pitch = 2.54;

interface Area {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** A circuit board: headers along its edges, sockets at its ends, the rest in rows between them. */
export function pcb(look: Look): Drawing {
  const { width = 30, height = 20, options, mark } = look;
  const color = boardColor(look.color);
  const ink = look.color === 'white' ? '#3b4148' : '#f4f6f7';
  const names = options.get('pins')?.split(',') ?? [];
  const rows = Number(options.get('rows') ?? 0);
  // Parts are joined by + and a count follows *: "usb+button*3" becomes usb and three times
  // button. A missing option splits into one empty word, which is dropped here.
  const words = (options.get('parts') ?? '').split('+').flatMap((word) => {
    const [part = '', count = '1'] = word.split('*');
    return part ? Array.from({ length: Number(count) }, () => part) : [];
  });

  const outline = box(0, 0, width, height, 1.2, { fill: color, stroke: shade(color, -0.35), line: 0.25 });
  const plate = `${outline}${box(0.5, 0.5, width - 1, height - 1, 1, { stroke: shade(color, 0.12), line: 0.2 })}${holes(
    width,
    height,
    rows > 0,
    words.some((word) => word.startsWith('can:')),
  )}`;
  const pads = rows > 0 ? sideRows(rows, width, height, true) : '';
  const header = names.length > 0 ? pinHeader(names, width, height, ink) : '';

  // The 3.4 clears the header strips, which reach 2.95 in from the edge.
  const edge = rows > 0 ? 3.4 : 1;
  const area: Area = {
    x: 1,
    y: edge,
    width: width - 2,
    height: height - edge * 2 - (names.length > 0 ? 4.4 : 0),
  };
  // No part sits on a mounting hole.
  const corner = Math.min(width, height) < 19 ? 0 : 5;
  const taken: Area[] = [0, width - corner].flatMap((x) =>
    [rows > 0 ? 2 : 0, height - corner - (rows > 0 ? 2 : 0)].map((y) => ({
      x,
      y,
      width: corner,
      height: corner,
    })),
  );
  // Both columns must come before fill, because column changes the bounds of this very area, not
  // of a copy.
  const left = column(
    words.filter((word) => opensLeft.test(word)),
    area,
    'left',
    taken,
  );
  const right = column(
    words.filter((word) => opensRight.test(word)),
    area,
    'right',
    taken,
  );
  const markHeight = Math.min(2.6, Math.max(1, height * 0.07));
  // Both a height and a flag: 0 means that no name is written, either because there is none or
  // because its letters would take a quarter or more of the area's height.
  const written = mark !== '' && area.height > markHeight * 4 ? markHeight * 1.7 : 0;
  const middle = fill(
    words.filter((word) => !opensLeft.test(word) && !opensRight.test(word)),
    { ...area, height: area.height - written },
    taken,
  );
  const name = written
    ? label(
        mark,
        area.x + area.width / 2,
        area.y + area.height - markHeight * 0.7,
        markHeight,
        ink,
        area.width * 0.86,
      )
    : '';
  const small = sprinkle({ ...area, height: area.height - written }, taken, mark);
  // The front is 3 higher than the board because the header pins stick out that far: they start at
  // height - 1.6 and are 4.6 long.
  return {
    width,
    height: height + (names.length > 0 ? 3 : 0),
    svg: [plate, pads, small, left, right, middle, name, header].join(''),
    back: { width, height, svg: underside(look, color, ink, names, rows) },
  };
}

const opensLeft = /^(usb|usba|usbb|jack|rj45|db9)$/;
/**
 * Matched from the start only, since a marking or number may follow; the colon in can: keeps can5
 * out.
 */
const opensRight = /^(can:|sma|term:)/;

/** Sockets one above the other at an end of the board, turned so that they open outwards. */
function column(words: readonly string[], area: Area, side: 'left' | 'right', taken: Area[]): string {
  if (words.length === 0) return '';
  const parts = words.map((word) => {
    const part = pcbPart(word);
    // Drawn opening upwards; terminals open downwards.
    const turn = side === 'left' ? -90 : word.startsWith('term:') ? -90 : 90;
    return { part, turn, out: word.startsWith('can:') || word.startsWith('term:') ? 0 : 1.6 };
  });
  // The parts lie on their side, so their widths add up along the board's height. Starting at -0.8
  // cancels the gap after the last: two of 8.6 need 18.
  const high = parts.reduce((sum, { part }) => sum + part.width + 0.8, -0.8);
  const deep = Math.max(...parts.map(({ part }) => part.height));
  // Never enlarged, no taller than the area, and at most 44% of its width, or 62% with a radio
  // module among them.
  const scale = Math.min(
    1,
    area.height / high,
    (area.width * (words.some((word) => word.startsWith('can:')) ? 0.62 : 0.44)) / deep,
  );
  let y = area.y + (area.height - high * scale) / 2;
  const svg = parts.map(({ part, turn, out }) => {
    const wide = part.height * scale;
    const tall = part.width * scale;
    // The area begins 1 inside the board, so at full size a plain socket hangs 1.2 over the edge,
    // while radio modules and terminals end 0.4 inside it.
    const x = side === 'left' ? area.x - out * scale - 0.6 : area.x + area.width - wide + out * scale + 0.6;
    // Turning happens about the drawing's origin and swings it out of place, upwards at -90 and to
    // the left at 90. Adding tall or wide brings it back to x, y.
    const drawn =
      turn < 0 ? place(part.svg, x, y + tall, scale, -90) : place(part.svg, x + wide, y, scale, 90);
    y += tall + 0.8 * scale;
    return drawn;
  });
  const room = deep * scale + 0.6;
  // Must be recorded before the area is narrowed below, as x is computed from the old bounds.
  taken.push({
    x: side === 'left' ? area.x : area.x + area.width - room,
    y: area.y,
    width: room,
    height: area.height,
  });
  area.width -= room;
  if (side === 'left') area.x += room;
  return svg.join('');
}

/** Parts side by side in as many rows as let them be largest. */
function fill(words: readonly string[], area: Area, taken: Area[]): string {
  const parts = words.map(pcbPart);
  if (parts.length === 0 || area.width <= 1 || area.height <= 1) return '';
  let best: { scale: number; lines: Drawing[][] } = { scale: 0, lines: [] };
  for (let count = 1; count <= parts.length; count++) {
    // Rounding up can leave rows empty: 5 parts in 4 rows go as 2, 2, 1 and none. Empty rows are
    // filtered out, since the maximum over nothing is -Infinity.
    const each = Math.ceil(parts.length / count);
    const lines = Array.from({ length: count }, (_, line) =>
      parts.slice(line * each, (line + 1) * each),
    ).filter((line) => line.length > 0);
    const wide = Math.max(...lines.map((line) => line.reduce((sum, part) => sum + part.width + 1.2, 0)));
    const tall = lines.reduce((sum, line) => sum + Math.max(...line.map((part) => part.height)) + 1.2, 0);
    // Large boards would look empty with everything in its true size.
    const scale = Math.min(area.width > 34 ? 1.7 : 1.15, area.width / wide, area.height / tall);
    // The small margin lets a tie go to the earlier try, the one with fewer rows.
    if (scale > best.scale + 0.001) best = { scale, lines };
  }
  const { scale, lines } = best;
  const heights = lines.map((line) => Math.max(...line.map((part) => part.height)) * scale);
  // Shared equally above, between and below the rows: two rows of 4 in a height of 14 leave 2 each
  // time.
  const spare = (area.height - heights.reduce((sum, height) => sum + height, 0)) / (lines.length + 1);
  let y = area.y + spare;
  return lines
    .map((line, row) => {
      const wide = line.reduce((sum, part) => sum + part.width * scale, 0);
      const gap = (area.width - wide) / (line.length + 1);
      let x = area.x + gap;
      const svg = line.map((part) => {
        const down = y + ((heights[row] ?? 0) - part.height * scale) / 2;
        taken.push({ x, y: down, width: part.width * scale, height: part.height * scale });
        const drawn = place(part.svg, x, down, scale);
        x += part.width * scale + gap;
        return drawn;
      });
      y += (heights[row] ?? 0) + spare;
      return svg.join('');
    })
    .join('');
}

/** Resistors and capacitors wherever there is room. */
function sprinkle(area: Area, taken: readonly Area[], seed: string): string {
  // One try for each 9 units of area, at most 60: 28 by 13 gives 40. A try that hits something is
  // lost, so crowded boards get fewer.
  const tries = Math.min(60, Math.round((area.width * area.height) / 9));
  const set: Area[] = [];
  let svg = '';
  for (let step = 0; step < tries && set.length < 22; step++) {
    // Doubling before rounding snaps the position to steps of 0.5; the 2.4 taken off leaves room
    // for the chip's own width of 2.
    const x = area.x + Math.round(chance(seed, 'x', step) * (area.width - 2.4) * 2) / 2;
    const y = area.y + Math.round(chance(seed, 'y', step) * (area.height - 1.6) * 2) / 2;
    const spot = { x: x - 0.4, y: y - 0.4, width: 2.8, height: 2 };
    if ([...taken, ...set].some((other) => overlaps(spot, other))) continue;
    set.push(spot);
    svg += chip(x, y, step % 3 === 0 ? '#b98d5d' : '#24272b');
  }
  return svg;
}

function overlaps(a: Area, b: Area): boolean {
  // Strict comparisons, so rectangles that merely touch do not overlap.
  return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;
}

function sideRows(count: number, width: number, height: number, above: boolean): string {
  // The spacing shrinks once the pins no longer fit: 30 on a width of 48 stand 1.5 apart. count
  // must be above 0, which both callers check.
  const step = Math.min(pitch, (width - 3) / count);
  const start = (width - (count - 1) * step) / 2;
  return [1.7, height - 1.7]
    .map((y) =>
      [
        above ? box(start - step / 2, y - 1.25, count * step, 2.5, 0.2, { fill: '#191b1e' }) : '',
        repeat(count, (pin) =>
          disc(start + pin * step, y, above ? 0.5 : 0.85, { fill: above ? gold : '#cfd5da' }),
        ),
      ].join(''),
    )
    .join('');
}

/** Pins along the lower edge, each with its name. */
function pinHeader(names: readonly string[], width: number, height: number, ink: string): string {
  const step = Math.min(pitch, (width - 1.5) / names.length);
  const start = (width - (names.length - 1) * step) / 2;
  const longest = Math.max(...names.map((name) => textWidth(name, 1)));
  // One size for all names, set by the longest, which may fill 78% of the spacing.
  const size = Math.min(1.1, (step * 0.78) / longest);
  return names
    .map((name, pin) => {
      const x = start + pin * step;
      return [
        box(x - step * 0.42, height - 2.6, step * 0.84, 2.1, 0.2, { fill: '#191b1e' }),
        box(x - 0.32, height - 1.6, 0.64, 4.6, 0.2, { fill: gold }),
        label(name, x, height - 3.5, size, ink),
      ].join('');
    })
    .join('');
}

/** Mounting holes in the corners; a radio module at the right end takes the place of two. */
function holes(width: number, height: number, rows: boolean, leftOnly: boolean): string {
  // Small boards get no holes. With header rows the limit is higher and the holes move in to 4.6,
  // past the strips.
  if (Math.min(width, height) < (rows ? 24 : 19)) return '';
  const inset = rows ? 4.6 : 2.6;
  const across = rows ? 2.4 : 2.6;
  return (leftOnly ? [across] : [across, width - across])
    .flatMap((x) =>
      [inset, height - inset].map((y) => disc(x, y, 1.5, { fill: '#fdfdfd', stroke: gold, line: 0.5 })),
    )
    .join('');
}

/** The soldered side: joints, tracks and the names of the pins, mirrored as the board is turned over. */
function underside(look: Look, color: string, ink: string, names: readonly string[], rows: number): string {
  const { width = 30, height = 20, mark } = look;
  const track = shade(color, look.color === 'white' ? -0.12 : 0.18);
  const lines = repeat(Math.round(width / 1.4), (step) => {
    const x = 2 + chance(mark, 'track', step) * (width - 4);
    const y = 3 + chance(mark, 'from', step) * (height - 6);
    const run = (chance(mark, 'run', step) - 0.5) * width * 0.5;
    // The end is held 2 inside the edges. The track runs level for its first half, then slopes
    // down by 30% of the run as it was before this limit.
    const end = Math.min(width - 2, Math.max(2, x + run));
    const down = Math.min(height - 2, y + Math.abs(run) * 0.3);
    return `${path(`M${short(x)} ${short(y)}L${short((x + end) / 2)} ${short(y)}L${short(end)} ${short(down)}`, { stroke: track, line: 0.45 })}${disc(end, down, 0.45, { fill: track })}`;
  });
  // The same spacing as on the front, or the joints would not match the pins; the 1 avoids
  // dividing by zero without names.
  const step = Math.min(pitch, (width - 1.5) / Math.max(1, names.length));
  const start = (width - (names.length - 1) * step) / 2;
  const joints = names.map((name, pin) => {
    // Counting from the far end mirrors the row: of 4 pins, the first takes place 3, at the right.
    const x = start + (names.length - 1 - pin) * step;
    return `${disc(x, height - 1.6, 0.85, { fill: '#cfd5da', stroke: gold, line: 0.25 })}${label(name, x, height - 3.6, Math.min(1, (step * 0.78) / textWidth(name, 1)), ink)}`;
  });
  const size = Math.min(3, height * 0.1);
  // Tracks come right after the board, so that holes, joints and the patch in the board's colour
  // cover them and the name stays readable.
  return [
    box(0, 0, width, height, 1.2, { fill: color, stroke: shade(color, -0.35), line: 0.25 }),
    lines,
    holes(width, height, rows > 0, false),
    rows > 0 ? sideRows(rows, width, height, false) : '',
    joints.join(''),
    box(width * 0.14, height * 0.42 - size * 0.9, width * 0.72, size * 1.8, 0.4, { fill: color }),
    label(mark, width / 2, height * 0.42, size, ink, width * 0.68),
  ].join('');
}

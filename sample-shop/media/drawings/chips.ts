/*
 * Draws chip packages as SVG in millimetres. The exported functions that take a look read the
 * printed text from its "label" option, and some read the number of pins from its first word;
 * shared helpers then work out the geometry. Within a drawing, later pieces cover earlier ones, so
 * legs generally come first and tuck under the plastic, and the text comes last.
 */
import type { Drawing } from '../drawing.ts';
import { box, disc, label, path, repeat, shade, short } from '../ink.ts';
import { colors, type Look } from '../look.ts';

const plastic = '#2b2d31';
const leg = '#c9ced3';

/** A black package with legs along two sides. */
export function twoSided(pins: number, text: string, through: boolean): Drawing {
  // Expects an even number of pins, half on each side.
  const side = pins / 2;
  const pitch = through ? 2.54 : 1.27;
  // The body grows with the pins but has a least width: 8 pins through the board need 4 * 2.54 -
  // 0.3 = 9.86, while 8 on the surface need only 4.78 and get 4.9.
  const width = Math.max(through ? 9.4 : 4.9, side * pitch - 0.3);
  const body = through ? 6.4 : 3.9;
  const reach = through ? 1.3 : 1;
  // Centres the row of legs: for 8 pins through the board, (9.86 - 7.62) / 2 = 1.12 to the middle
  // of the first leg.
  const start = (width - (side - 1) * pitch) / 2;
  const legs = repeat(side, (step) => {
    const x = start + step * pitch;
    const wide = through ? 1.2 : 0.45;
    // One leg above and one below the body. Each runs 0.1 under the plastic so that no gap shows,
    // and the lower one ends exactly at the drawing's height.
    const bars = [0, reach + body - 0.1].map((y) =>
      box(x - wide / 2, y, wide, reach + 0.1, 0.1, { fill: leg }),
    );
    return bars.join('');
  });
  return {
    width,
    height: body + 2 * reach,
    svg: `${legs}${chipBody(0, reach, width, body, text)}${path(`M0 ${short(reach + body / 2 - 0.9)}a0.9 0.9 0 0 1 0 1.8`, { fill: '#4b4f55' })}`,
  };
}

/** A flat package with legs on all four sides, or (without legs) pads under it. */
export function fourSided(pins: number, text: string, legs = true): Drawing {
  // At least five legs a side are drawn, so 16 pins show as 20.
  const side = Math.max(5, Math.round(pins / 4));
  const pitch = pins > 80 ? 0.5 : 0.8;
  // With 32 pins this is 8 * 0.8 + 1.2 = 7.6, and the whole drawing with its legs is 9.6 wide.
  const size = side * pitch + 1.2;
  const reach = legs ? 1 : 0.15;
  const bars = repeat(side, (step) => {
    // The margin of 0.6 is half of the 1.2 added to the size. Taking off 0.22 of the pitch, about
    // half a leg's width, turns the leg's middle into its edge.
    const at = reach + 0.6 + (step + 0.5) * pitch - pitch * 0.22;
    const wide = pitch * 0.45;
    return [
      box(at, 0, wide, reach + 0.1, 0, { fill: leg }),
      box(at, reach + size - 0.1, wide, reach + 0.1, 0, { fill: leg }),
      box(0, at, reach + 0.1, wide, 0, { fill: leg }),
      box(reach + size - 0.1, at, reach + 0.1, wide, 0, { fill: leg }),
    ].join('');
  });
  const full = size + 2 * reach;
  return { width: full, height: full, svg: `${bars}${chipBody(reach, reach, size, size, text)}` };
}

function chipBody(x: number, y: number, width: number, height: number, text: string): string {
  // The text follows the body's height up to a limit: 6.4 gives about 1.66, while 7.6 would give
  // 1.98 and is held at 1.9.
  const size = Math.min(height * 0.26, 1.9);
  return [
    box(x, y, width, height, 0.25, { fill: plastic }),
    box(x + 0.15, y + 0.15, width - 0.3, height * 0.45, 0.2, { fill: '#fff', opacity: 0.05 }),
    disc(x + height * 0.14, y + height * 0.82, height * 0.07, { fill: '#55595f' }),
    label(text, x + width / 2, y + height / 2, size, '#d5d9dd', width * 0.78),
  ].join('');
}

export function dip({ words, options }: Look): Drawing {
  // Without a first word it has 8 pins; a word that is no number would put NaN into the drawing.
  return twoSided(Number(words[0] ?? 8), options.get('label') ?? '', true);
}

export function so({ words, options }: Look): Drawing {
  return twoSided(Number(words[0] ?? 8), options.get('label') ?? '', false);
}

export function qfp({ words, options }: Look): Drawing {
  return fourSided(Number(words[0] ?? 32), options.get('label') ?? '');
}

/** Three long legs under a half-round head, lying down. */
export function to92({ options }: Look): Drawing {
  // The legs start at 4.4 and the head reaches down to 4.8, so their upper ends are hidden under
  // it.
  const legs = repeat(3, (step) =>
    box(1.05 + step * 1.27, 4.4, 0.45, 9, 0.1, { fill: leg, stroke: '#9aa1a8', line: 0.06 }),
  );
  const head = path('M0.2 4.8V1.9C0.2 0.7 1.2 0.2 2.5 0.2S4.8 0.7 4.8 1.9V4.8Z', { fill: plastic });
  return {
    width: 5,
    height: 13.5,
    svg: `${legs}${head}${label(options.get('label') ?? '', 2.5, 2.9, 0.85, '#d5d9dd', 3.9)}`,
  };
}

/**
 * Draws a power package with three legs, with a metal tab above the plastic or, without one, a
 * hole in the plastic itself. The drawing leaves 13 below the body, so longer legs would be cut
 * off.
 */
function tabbed(width: number, height: number, legs: number, text: string, tab: boolean): Drawing {
  const pitch = width / 4;
  // The tab takes 42 percent of the height, and the plastic and its text move down by as much;
  // without a tab the plastic starts at the top.
  const top = tab ? height * 0.42 : 0;
  return {
    width,
    height: height + 13,
    svg: [
      repeat(3, (step) =>
        box(width / 2 + (step - 1) * pitch - 0.55, height - 0.2, 1.1, legs, 0.15, { fill: leg }),
      ),
      tab ? box(0.3, 0, width - 0.6, top + 2, 0.4, { fill: '#b9bfc5' }) : '',
      tab ? disc(width / 2, top * 0.48, 1.9, { fill: '#fafbfb', stroke: '#8d949b', line: 0.25 }) : '',
      box(0, top, width, height - top, 0.5, { fill: plastic }),
      box(0.3, top + 0.3, width - 0.6, 1.1, 0.3, { fill: '#fff', opacity: 0.08 }),
      tab ? '' : disc(width / 2, 4, 1.8, { fill: '#fafbfb', stroke: '#55595f', line: 0.3 }),
      label(text, width / 2, top + (height - top) * (tab ? 0.5 : 0.62), 1.7, '#d5d9dd', width * 0.84),
    ].join(''),
  };
}

export function to220({ options }: Look): Drawing {
  return tabbed(10.2, 15.6, 13, options.get('label') ?? '', true);
}

export function to247({ options }: Look): Drawing {
  return tabbed(15.6, 20.5, 13, options.get('label') ?? '', false);
}

/** Flat packages with a metal tab: SOT-223, DPAK and their like. */
export function tabChip(width: number): (look: Look) => Drawing {
  // Everything is a fraction of the width, so one function serves all sizes. The legs end at 0.82
  // + 0.24 = 1.06 of the width, which is the drawing's height.
  return ({ options }) => ({
    width,
    height: width * 1.06,
    svg: [
      box(width * 0.18, 0, width * 0.64, width * 0.25, 0.1, { fill: leg }),
      repeat(3, (step) =>
        box(width * (0.14 + step * 0.3), width * 0.82, width * 0.12, width * 0.24, 0.05, { fill: leg }),
      ),
      box(0, width * 0.2, width, width * 0.64, 0.2, { fill: plastic }),
      label(options.get('label') ?? '', width / 2, width * 0.52, width * 0.17, '#d5d9dd', width * 0.82),
    ].join(''),
  });
}

export function sot23({ options }: Look): Drawing {
  // One leg above and two below, each reaching a little under the plastic, which is painted after
  // them.
  return {
    width: 3,
    height: 2.6,
    svg: [
      box(1.28, 0, 0.44, 0.8, 0, { fill: leg }),
      box(0.33, 1.8, 0.44, 0.8, 0, { fill: leg }),
      box(2.23, 1.8, 0.44, 0.8, 0, { fill: leg }),
      box(0.05, 0.62, 2.9, 1.36, 0.08, { fill: plastic }),
      label(options.get('label') ?? '', 1.5, 1.3, 0.6, '#d5d9dd', 2.3),
    ].join(''),
  };
}

/** A square package from which the legs of a bridge rectifier come. */
export function bridge({ options }: Look): Drawing {
  // The plus and minus signs stand above the outer two legs, whose middles are at 2.75 and 17.75;
  // the bevelled corner is on the plus side.
  return {
    width: 20,
    height: 28,
    svg: [
      repeat(4, (step) => box(2.2 + step * 5, 14, 1.1, 13.5, 0.2, { fill: leg })),
      path('M0 3L3 0H20V15H0Z', { fill: plastic }),
      label(options.get('label') ?? '', 10, 6.5, 2.2, '#d5d9dd', 17),
      label('+', 2.8, 12, 1.8, '#d5d9dd'),
      label('-', 17.6, 12, 1.8, '#d5d9dd'),
    ].join(''),
  };
}

const boards: Readonly<Record<string, string>> = { blue: '#17559b' };

/**
 * A colour listed in boards is used as it is. Others come from the shared colours, slightly shaded
 * except for black; an unknown name falls back to the fixed blue, shaded too.
 */
export function boardColor(color: string | undefined): string {
  return boards[color ?? ''] ?? shade(colors[color ?? 'blue'] ?? '#17559b', color === 'black' ? 0 : -0.08);
}

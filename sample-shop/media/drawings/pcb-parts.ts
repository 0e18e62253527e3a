/*
 * Draws the single parts that sit on a circuit board and finds them by a short word. A part is a
 * Drawing in its own coordinates, with a size that the board's layout relies on for scaling,
 * turning and spacing. pcbPart splits the word at the colon, hands kinds that need a marking or
 * number to a function of their own, and looks the others up in a table of drawing functions. chip
 * stands apart: it returns bare SVG at a given place, for a part here and for the board that
 * scatters it.
 */
import type { Drawing } from '../drawing.ts';
import { box, disc, label, path, place, repeat, short } from '../ink.ts';
import { fourSided, twoSided } from './chips.ts';

const metal = '#c6ccd2';
const gold = '#d9b25f';
const dark = '#24272b';

/**
 * Joins the pieces in painting order and states the size. Nothing checks that the pieces stay
 * within it, so a changed shape needs its numbers kept in step, or neighbours on a board may
 * overlap.
 */
function part(width: number, height: number, ...svg: string[]): Drawing {
  return { width, height, svg: svg.join('') };
}

/**
 * The opening lies along the top edge, because the board turns sockets on the assumption that they
 * open upwards. depth is its share of the height: 0.2 of 15 makes 3.
 */
function socket(width: number, height: number, depth = 0.28): Drawing {
  return part(
    width,
    height,
    box(0, 0, width, height, 0.5, { fill: metal, stroke: '#8f979f', line: 0.15 }),
    box(width * 0.12, 0.3, width * 0.76, height * depth, 0.3, { fill: '#8b939a' }),
    box(width * 0.2, height * 0.62, width * 0.2, height * 0.2, 0.2, { fill: '#aab1b8' }),
    box(width * 0.6, height * 0.62, width * 0.2, height * 0.2, 0.2, { fill: '#aab1b8' }),
  );
}

/** A radio module: a metal lid with its name and the printed aerial above it. */
function can(text: string): Drawing {
  // V is absolute and v relative, so the line swings between 1 and 4 while it moves by 2.4 from
  // 1.5 to 15.9, above the lid that begins at 6.
  const aerial = path('M1.5 4.4V1h2.4v3h2.4V1h2.4v3h2.4V1h2.4v3h2.4V1', { stroke: gold, line: 0.55 });
  return part(
    18,
    22,
    box(0, 0, 18, 22, 0.4, { fill: '#1d2024' }),
    aerial,
    box(1, 6, 16, 15, 0.6, { fill: metal, stroke: '#9aa2aa', line: 0.2 }),
    box(1.6, 6.6, 14.8, 5, 0.4, { fill: '#fff', opacity: 0.28 }),
    label(text, 9, 13.4, 2.6, '#4d555d', 13.4),
    label('WIRELESS', 9, 17.6, 1.2, '#7c858d', 10),
  );
}

/** The processor of a single-board computer under its metal lid, the memory beside it. */
function processor(text: string): Drawing {
  // Lid and memory form one part of 32 by 17 with a gap of 3 between them, so the layout keeps
  // them together.
  return part(
    32,
    17,
    box(0, 0, 17, 17, 0.6, { fill: '#1d3f2c' }),
    box(1, 1, 15, 15, 0.8, { fill: metal, stroke: '#9aa2aa', line: 0.2 }),
    label(text, 8.5, 8.5, 3, '#6d757d', 11),
    box(20, 2, 12, 13, 0.3, { fill: dark }),
    label('RAM', 26, 8.5, 2.2, '#aab1b8'),
  );
}

function relay(): Drawing {
  return part(
    15.5,
    19,
    box(0, 0, 15.5, 19, 0.6, { fill: '#2a6fc4' }),
    box(0.8, 0.8, 13.9, 3, 0.4, { fill: '#fff', opacity: 0.14 }),
    label('RELAY', 7.75, 7.4, 2, '#e9f1fa', 12),
    label('10A 250V', 7.75, 11.2, 1.3, '#e9f1fa', 12),
    label('5V DC', 7.75, 14, 1.3, '#e9f1fa', 12),
  );
}

/**
 * Each pole takes 5.08: three make 15.24, with screws at 2.54, 7.62 and 12.7. The wire openings
 * lie at the lower edge, unlike those of the sockets, which is why the board turns terminals the
 * other way. The word must carry a number, as the width is computed from it.
 */
function terminal(poles: number): Drawing {
  const width = poles * 5.08;
  return part(
    width,
    8.2,
    box(0, 0, width, 8.2, 0.4, { fill: '#2f8f4e' }),
    repeat(poles, (step) =>
      [
        disc(step * 5.08 + 2.54, 3.4, 1.75, { fill: '#d4d9dd', stroke: '#1e6636', line: 0.3 }),
        path(`M${short(step * 5.08 + 1.5)} 3.4h2.1`, { stroke: '#70787f', line: 0.5 }),
        box(step * 5.08 + 1, 6.5, 3.1, 1.3, 0.2, { fill: '#1c5c32' }),
      ].join(''),
    ),
  );
}

/**
 * The path runs from top to bottom round the right side at the inner disc's radius of 3.5 and
 * closes straight, which darkens that half; the value stands on the light half.
 */
function electrolytic(): Drawing {
  return part(
    8.4,
    8.4,
    disc(4.2, 4.2, 4.2, { fill: '#3b3f45' }),
    disc(4.2, 4.2, 3.5, { fill: '#cfd5da' }),
    path('M4.2 0.7A3.5 3.5 0 0 1 7.7 4.2A3.5 3.5 0 0 1 4.2 7.7Z', { fill: '#32363b', opacity: 0.85 }),
    label('100', 2.5, 4.2, 1.1, '#3b3f45', 2.4),
  );
}

/**
 * Each winding is a bar from 2.2 to 5.2 off the origin, turned about the centre in steps of 360 /
 * 14. The middle disc has a radius of 2 and stays clear of them. The table offers this as toroid;
 * its coil entry is a different drawing.
 */
function coil(): Drawing {
  return part(
    12,
    12,
    box(0, 0, 12, 12, 2, { fill: '#3a3e43' }),
    disc(6, 6, 5.1, { fill: '#4b3321' }),
    repeat(14, (step) =>
      place(
        box(-0.55, 2.2, 1.1, 3, 0.5, { fill: '#c9793f', stroke: '#8e4f24', line: 0.15 }),
        6,
        6,
        1,
        (step * 360) / 14,
      ),
    ),
    disc(6, 6, 2, { fill: '#2a2d31' }),
  );
}

/**
 * The wires run from 2.5 to 13.5 both ways. Their outermost ends lie about 6.8 from the centre, so
 * the mesh passes the dark disc of 6 but stays on the light one of 7.2.
 */
function eye(): Drawing {
  return part(
    16,
    16,
    disc(8, 8, 8, { fill: '#aab1b8' }),
    disc(8, 8, 7.2, { fill: '#dfe3e7' }),
    disc(8, 8, 6, { fill: '#6d747b' }),
    repeat(7, (step) => path(`M2.5 ${short(4 + step * 1.33)}h11`, { stroke: '#8f969d', line: 0.35 })),
    repeat(7, (step) => path(`M${short(4 + step * 1.33)} 2.5v11`, { stroke: '#8f969d', line: 0.35 })),
  );
}

function screen(width: number, height: number, ink: string): Drawing {
  return part(
    width,
    height,
    box(0, 0, width, height, 0.4, { fill: '#0e1114' }),
    box(1, 1, width - 2, height - 2, 0.2, { fill: '#05070a' }),
    label('READY', width / 2, height * 0.38, height * 0.2, ink, width * 0.7),
    box(width * 0.2, height * 0.62, width * 0.6, height * 0.09, 0.3, { fill: ink, opacity: 0.7 }),
  );
}

/**
 * As many holes as fit at a spacing of 2.2 once 2 is taken off for margins: 12 by 15 gives 4
 * columns and 5 rows. The grid starts at 1.2, so what is left over falls to the right and below.
 */
function meshed(width: number, height: number, fill: string, hole: string): Drawing {
  const columns = Math.floor((width - 2) / 2.2);
  const rows = Math.floor((height - 2) / 2.2);
  return part(
    width,
    height,
    box(0, 0, width, height, 1, { fill, stroke: hole, line: 0.2 }),
    repeat(columns * rows, (step) =>
      box(1.2 + (step % columns) * 2.2, 1.2 + Math.floor(step / columns) * 2.2, 1.5, 1.5, 0.3, {
        fill: hole,
      }),
    ),
  );
}

/**
 * Functions rather than finished drawings, so a part is drawn only when a word asks for it. The
 * keys are the words of the board descriptions, and the board knows some of them by name to put
 * sockets at its ends; renaming one means changing those patterns too.
 */
const simple: Readonly<Record<string, () => Drawing>> = {
  usb: () => socket(8.6, 7.2),
  usba: () => socket(14, 15, 0.2),
  usbb: () => socket(12, 16, 0.2),
  rj45: () =>
    part(
      16,
      21,
      box(0, 0, 16, 21, 0.6, { fill: metal, stroke: '#8f979f', line: 0.2 }),
      box(2.5, 0.6, 11, 6, 0.3, { fill: dark }),
      repeat(8, (step) => box(3.6 + step * 1.15, 1, 0.5, 3.4, 0, { fill: gold })),
    ),
  jack: () =>
    part(
      9,
      14,
      box(0, 0, 9, 14, 0.6, { fill: '#1c1e21' }),
      disc(4.5, 4, 3, { fill: '#3c4046' }),
      disc(4.5, 4, 1, { fill: metal }),
    ),
  button: () => part(6, 6, box(0, 0, 6, 6, 0.4, { fill: metal }), disc(3, 3, 1.8, { fill: dark })),
  relay,
  ecap: electrolytic,
  toroid: coil,
  pot: () =>
    part(
      9.5,
      5,
      box(0, 0, 9.5, 5, 0.3, { fill: '#2c62b8' }),
      disc(7.9, 2.5, 1.2, { fill: gold }),
      path('M7.1 2.5h1.6', { stroke: '#8a6a22', line: 0.35 }),
      label('103', 3.6, 2.5, 1.3, '#e6eefb', 4),
    ),
  // Nine fins at a spacing of 2.4 end at 21.3 on a base of 23; a tenth would cross its edge.
  heatsink: () =>
    part(
      23,
      16,
      box(0, 0, 23, 16, 0.4, { fill: '#2e3237' }),
      repeat(9, (step) => box(1 + step * 2.4, 0.8, 1.1, 14.4, 0.2, { fill: '#596068' })),
    ),
  dht: () => meshed(12, 15, '#2f9fd6', '#17678f'),
  dhtw: () => meshed(15, 20, '#f3f4f2', '#b9bdb9'),
  dome: () =>
    part(
      23,
      23,
      disc(11.5, 11.5, 11.5, { fill: '#eef0ee', stroke: '#c2c8c4', line: 0.3 }),
      repeat(3, (ring) => disc(11.5, 11.5, 3 + ring * 3, { stroke: '#d0d6d2', line: 0.4 })),
      repeat(8, (step) => place(path('M0 3V11', { stroke: '#d0d6d2', line: 0.4 }), 11.5, 11.5, 1, step * 45)),
      disc(8.5, 7.5, 3, { fill: '#fff', opacity: 0.6 }),
    ),
  // part takes strings, so the shared drawing is reduced to its svg. The second one fills 25 to
  // 41, the full width, which leaves 9 between the two for the small box.
  eyes: () =>
    part(
      41,
      16,
      eye().svg,
      place(eye().svg, 25, 0),
      box(18, 3, 5, 3.4, 1.4, { fill: metal, stroke: '#8f979f', line: 0.2 }),
    ),
  eye,
  // The last disc has only a stroke and comes after the grid, so the rim lies over the wires.
  gas: () =>
    part(
      17,
      17,
      disc(8.5, 8.5, 8.5, { fill: '#b4bac0' }),
      disc(8.5, 8.5, 7.2, { fill: '#8e959c' }),
      repeat(9, (step) =>
        path(`M${short(3 + step * 1.4)} 3v11M3 ${short(3 + step * 1.4)}h11`, {
          stroke: '#d2d7db',
          line: 0.3,
        }),
      ),
      disc(8.5, 8.5, 7.2, { stroke: '#e3e7ea', line: 0.7 }),
    ),
  ldr: () =>
    part(
      7,
      7,
      disc(3.5, 3.5, 3.5, { fill: '#e9dcc0', stroke: '#b9a878', line: 0.3 }),
      path('M1.4 2.2h4.2v1.1H1.4v1.1h4.2', { stroke: '#b0432a', line: 0.5 }),
    ),
  ir: () =>
    part(
      7,
      9,
      box(0, 2, 3.2, 6, 1.5, { fill: '#23262a' }),
      box(3.8, 2, 3.2, 6, 1.5, { fill: '#b9c9dd', opacity: 0.9 }),
    ),
  flame: () =>
    part(
      5,
      8,
      box(0, 0, 5, 8, 2.4, { fill: '#17191c' }),
      box(1, 1, 1, 4, 0.5, { fill: '#fff', opacity: 0.2 }),
    ),
  mic: () => part(9.6, 9.6, disc(4.8, 4.8, 4.8, { fill: metal }), disc(4.8, 4.8, 3.6, { fill: '#2b2e32' })),
  metal: () =>
    part(
      4,
      4,
      box(0, 0, 4, 4, 0.3, { fill: metal, stroke: '#8f979f', line: 0.15 }),
      disc(1.1, 1.1, 0.4, { fill: '#555c63' }),
    ),
  white: () =>
    part(
      5,
      5,
      box(0, 0, 5, 5, 0.4, { fill: '#f4f4ee', stroke: '#c9c9bf', line: 0.15 }),
      disc(2.5, 2.5, 1.5, { fill: '#f6e27a' }),
    ),
  black: () =>
    part(
      7,
      5,
      box(0, 0, 7, 5, 0.3, { fill: '#17191c' }),
      disc(2, 2.5, 0.7, { fill: '#41464c' }),
      disc(5, 2.5, 0.7, { fill: '#41464c' }),
    ),
  brick: () => part(18, 15, box(0, 0, 18, 15, 0.6, { fill: '#2a62ad' }), label('AC', 9, 7.5, 3, '#e6eefb')),
  can5: () =>
    part(
      8.4,
      8.4,
      disc(4.2, 4.2, 4.2, { fill: metal, stroke: '#8f979f', line: 0.2 }),
      disc(4.2, 4.2, 1.7, { fill: '#33373c' }),
    ),
  knob: () =>
    part(
      13,
      13,
      box(0, 0, 13, 13, 0.8, { fill: metal, stroke: '#8f979f', line: 0.2 }),
      disc(6.5, 6.5, 4, { fill: '#9aa2aa' }),
      disc(6.5, 6.5, 3, { fill: '#dfe4e8' }),
      box(6.1, 3.4, 0.8, 3, 0.2, { fill: '#737b83' }),
    ),
  joystick: () =>
    part(
      24,
      24,
      box(0, 0, 24, 24, 2, { fill: '#1f2226' }),
      disc(12, 12, 10.4, { fill: '#33373c' }),
      disc(12, 12, 8.2, { fill: '#15171a' }),
      disc(12, 12, 4.5, { fill: '#2b2e33' }),
    ),
  coin: () =>
    part(
      21,
      21,
      disc(10.5, 10.5, 10.5, { fill: '#b3b9bf' }),
      disc(10.5, 10.5, 9.6, { fill: '#dde1e5' }),
      label('CR2032', 10.5, 9.4, 2.2, '#7d858d', 15),
      label('+ 3V', 10.5, 13.6, 1.8, '#7d858d'),
    ),
  sd: () =>
    part(
      15,
      14.5,
      box(0, 0, 15, 14.5, 0.4, { fill: metal, stroke: '#8f979f', line: 0.2 }),
      path('M3 3h9M3 5h9', { stroke: '#a4acb3', line: 0.4 }),
      label('MICRO SD', 7.5, 9.4, 1.3, '#7b838b', 11),
    ),
  sim: () =>
    part(
      17,
      17,
      box(0, 0, 17, 17, 0.5, { fill: metal, stroke: '#8f979f', line: 0.2 }),
      path('M4 3h6l3 3v8H4Z', { fill: '#e9ecef', stroke: '#a4acb3', line: 0.3 }),
      label('SIM', 8.5, 10, 2, '#7b838b'),
    ),
  sma: () =>
    part(
      6.5,
      13,
      box(0.4, 0, 5.7, 5.5, 0.3, { fill: gold }),
      box(1.1, 5, 4.3, 8, 0.4, { fill: '#e0bd6c' }),
      repeat(6, (step) => path(`M1.1 ${short(6 + step * 1.1)}h4.3`, { stroke: '#ad8633', line: 0.25 })),
    ),
  antenna: () =>
    part(14, 5, path('M0.6 4.4V0.8h2v3.2h2V0.8h2v3.2h2V0.8h2v3.2h2V0.8', { stroke: gold, line: 0.6 })),
  patch: () =>
    part(
      16,
      16,
      box(0, 0, 16, 16, 0.4, { fill: '#e9dfc8' }),
      box(2, 2, 12, 12, 0.3, { fill: '#d6d9d8' }),
      disc(8.6, 8, 0.7, { fill: '#8f979f' }),
    ),
  patches: () =>
    part(
      18,
      6,
      repeat(3, (step) => box(step * 6, 0, 4.6, 4.6, 0.2, { fill: gold })),
    ),
  // Each outline lies 1.5 further in on every side, hence 3 less in width and height: the
  // innermost is 25 by 21.
  coil: () =>
    part(
      34,
      30,
      repeat(4, (ring) =>
        box(ring * 1.5, ring * 1.5, 34 - ring * 3, 30 - ring * 3, 2, { stroke: gold, line: 0.5 }),
      ),
    ),
  coil2: () =>
    part(
      9,
      9,
      repeat(3, (ring) => disc(4.5, 4.5, 2 + ring, { stroke: '#c9793f', line: 0.5 })),
    ),
  camera: () =>
    part(
      9,
      9,
      box(0, 0, 9, 9, 0.6, { fill: '#17191c' }),
      disc(4.5, 4.5, 3.6, { fill: '#2d3238' }),
      disc(4.5, 4.5, 2.2, { fill: '#10305c' }),
      disc(3.7, 3.7, 0.7, { fill: '#a9c8ef', opacity: 0.8 }),
    ),
  oled: () => screen(24, 13, '#dff1ff'),
  segment: () =>
    part(22, 10, box(0, 0, 22, 10, 0.4, { fill: '#1a1013' }), label('24.5', 11, 5, 6, '#ff4b3e')),
  // Every third dot is lit. As 8 is no multiple of 3, the pattern shifts from row to row: columns
  // 0, 3 and 6 in the first, 1, 4 and 7 in the second.
  matrix: () =>
    part(
      16,
      10,
      box(0, 0, 16, 10, 0.2, { fill: '#2b1114' }),
      repeat(40, (step) =>
        disc(1.4 + (step % 8) * 1.9, 1.2 + Math.floor(step / 8) * 1.9, 0.6, {
          fill: step % 3 ? '#6e2b2b' : '#ff5a47',
        }),
      ),
    ),
  header: () =>
    part(
      25,
      5,
      box(0, 0, 25, 5, 0.2, { fill: dark }),
      repeat(9, (step) => repeat(2, (row) => disc(2.3 + step * 2.54, 1.3 + row * 2.4, 0.55, { fill: gold }))),
    ),
  // The body starts at 3.6 and is painted over the tab, which ends at 4, so no gap shows between
  // them.
  to220: () =>
    part(
      10,
      9,
      box(0, 0, 10, 4, 0.3, { fill: '#b9bfc5' }),
      disc(5, 2, 1.3, { fill: '#7d858d' }),
      box(0, 3.6, 10, 5.4, 0.3, { fill: dark }),
    ),
  switch: () =>
    part(9, 9, box(0, 0, 9, 9, 0.4, { fill: '#e9ebed' }), box(2, 2, 5, 5, 0.6, { fill: '#c93b33' })),
  // Five contacts above four; the lower row is moved by 1.5, half the spacing, so each sits
  // between two upper ones.
  db9: () =>
    part(
      31,
      12,
      box(0, 0, 31, 12, 0.5, { fill: metal }),
      path('M6 2.5h19l-2 7H8Z', { fill: '#3a63a8' }),
      repeat(5, (step) => disc(9.5 + step * 3, 4.6, 0.6, { fill: gold })),
      repeat(4, (step) => disc(11 + step * 3, 7.4, 0.6, { fill: gold })),
    ),
  audio: () => part(7, 13, box(0, 0, 7, 13, 0.4, { fill: '#17191c' }), disc(3.5, 3, 2, { fill: '#4a4f55' })),
  nozzle: () =>
    part(
      8,
      8,
      box(0, 0, 8, 8, 0.4, { fill: '#e9ebe8' }),
      disc(4, 4, 1.8, { fill: '#c4c9c5' }),
      disc(4, 4, 0.8, { fill: '#555c63' }),
    ),
  touch: () =>
    part(11, 11, disc(5.5, 5.5, 5.5, { fill: gold }), disc(5.5, 5.5, 4.2, { stroke: '#fff', line: 0.4 })),
  // A zigzag between 0 and 2.6; the last chip ends at 8.9 of 9. chip is declared further down,
  // which works because function declarations are hoisted.
  smd: () =>
    part(
      9,
      5,
      repeat(4, (step) => chip(step * 2.3, (step % 2) * 2.6)),
    ),
};

/** A tiny resistor or capacitor. */
export function chip(x: number, y: number, fill = dark): string {
  // The body of 1.2 covers the middle of a metal strip of 2, which leaves 0.4 at either end as
  // contacts. The board reserves room for exactly this 2 by 1.2, so a new size has to be changed
  // there as well.
  return `${box(x, y, 2, 1.2, 0.1, { fill: metal })}${box(x + 0.4, y, 1.2, 1.2, 0, { fill })}`;
}

/** One part of a board by its word: "relay", or with a marking "so:CH340", or with a number "term:3". */
export function pcbPart(word: string): Drawing {
  // Without a colon the text is empty, and anything after a second colon is ignored.
  const [kind = '', text = ''] = word.split(':');
  // Kinds are compared whole, so can5 passes by here and is found in the table.
  if (kind === 'can') return can(text);
  if (kind === 'term') return terminal(Number(text));
  // The length of the marking decides the size: CH340 has five characters and gets 8, a sixth
  // character makes it 16.
  if (kind === 'so') return twoSided(text.length > 5 ? 16 : 8, text, false);
  if (kind === 'dip') return twoSided(text === '328P' || text.startsWith('MEGA') ? 28 : 16, text, true);
  if (kind === 'soc') return processor(text);
  if (kind === 'qfp') return fourSided(44, text);
  if (kind === 'qfn') return fourSided(24, text, false);
  const draw = simple[kind];
  // An unknown word stops the whole drawing instead of leaving a part out, so a misspelling shows
  // at once.
  if (!draw) throw new Error(`No such part: ${word}`);
  return draw();
}

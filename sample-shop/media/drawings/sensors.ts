/*
 * Draws sensors and small accessories, each as a Drawing: a width, a height and SVG markup, all in
 * millimetres. The markup is a list of pieces from the ink helpers joined into one string, and SVG
 * paints in that order, so later pieces cover earlier ones. Many drawings count on this to hide
 * where a cable or pin starts. Nothing is kept between calls, so order does not matter. Functions
 * that take a Look use its colour, size, words, options or mark to choose a variant, and the
 * others give the same drawing each time.
 */
import type { Drawing } from '../drawing.ts';
import { box, disc, label, path, repeat, shade, short } from '../ink.ts';
import { colors, type Look } from '../look.ts';

const steel = '#c6ccd2';
const black = '#232529';
const gold = '#d9b25f';

/**
 * `fallback` is a name in the colour table, not a hex value: with no colour in the look, 'blue'
 * gives '#1f5fae'. A name missing from the table ends as `black`. The result is always six hex
 * digits, which `shade` needs because it reads them in pairs.
 */
function hue(look: Look, fallback: string): string {
  return colors[look.color ?? fallback] ?? black;
}

/** A cable that winds away from the thing at its end. */
function cord(x: number, y: number, color: string, line = 2.6): string {
  // After the start, each curve is relative, so the cord always ends at x + 26, y + 44. Numbers go
  // in unrounded, which suits the whole numbers that callers pass.
  return path(`M${x} ${y}c14 0 18 12 8 18s-26 2-22 14s30 4 40 12`, { stroke: color, line });
}

/** The grated box of a humidity sensor with its four legs. */
export function grated(look: Look): Drawing {
  const { width = 15, height = 20 } = look;
  // The smaller measure is the width, so "15x20" and "20x15" both stand upright.
  const wide = Math.min(width, height);
  const tall = Math.max(width, height);
  // White is the only choice here; every other colour, or none, gives the blue box.
  const color = look.color === 'white' ? '#f3f4f1' : '#39a0d4';
  const hole = look.color === 'white' ? '#b3b8b2' : '#15638c';
  const columns = 6;
  // A margin of 1.5 stays on both sides: 15 wide gives (15 - 3) / 6 = 2 for each column. `wide`
  // must be more than 3, or there is no step to divide by below.
  const gap = (wide - 3) / columns;
  // Rounding down keeps the last row inside: 20 tall gives floor(15 / 2) = 7 rows, the last from
  // 15.4 to 16.8.
  const rows = Math.floor((tall - 5) / gap);
  // The extra 9 of height is for the legs, which start 0.5 inside the box and are covered there.
  return {
    width: wide,
    height: tall + 9,
    svg: [
      repeat(4, (step) => box(wide * 0.2 + step * wide * 0.19, tall - 0.5, 0.7, 9, 0.1, { fill: steel })),
      box(0, 0, wide, tall, 0.9, { fill: color, stroke: hole, line: 0.25 }),
      disc(wide / 2, 1.8, 0.9, { fill: '#fdfdfd', stroke: hole, line: 0.2 }),
      repeat(columns * rows, (step) =>
        box(
          1.5 + (step % columns) * gap + gap * 0.12,
          3.4 + Math.floor(step / columns) * gap,
          gap * 0.76,
          gap * 0.7,
          0.25,
          { fill: hole },
        ),
      ),
    ].join(''),
  };
}

export function probe(look: Look): Drawing {
  // The first word is the rod's thickness and must be a plain number, as every size below comes
  // from it. A thickness of 6 puts the rod from y 7 to 13, around the middle line at 10.
  const thick = Number(look.words[0] ?? 6);
  // The cord starts at 48, 10 and so ends at 74, 54, where the three red wires fan out. Moving the
  // cord or changing its curve means moving them too.
  return {
    width: 92,
    height: 62,
    svg: [
      cord(48, 10, black, thick * 0.62),
      box(0, 10 - thick / 2, 50, thick, thick / 2, { fill: steel, stroke: '#8f979f', line: 0.3 }),
      box(3, 10 - thick * 0.3, 44, thick * 0.22, 0.5, { fill: '#fff', opacity: 0.7 }),
      path('M73 54l12 3M73 54l12 0M73 54l12-3', { stroke: '#c8362c', line: 1.2 }),
      box(46, 10 - thick * 0.42, 8, thick * 0.84, 1, { fill: black }),
    ].join(''),
  };
}

export function soil(look: Look): Drawing {
  // Only the presence of the option counts, so "fork=" is enough and its value is ignored. A bare
  // "fork" would land in the words and not be seen here.
  const fork = look.options.has('fork');
  const color = fork ? '#aab6b9' : '#1b1d20';
  // The text has 18 of room: 'CAPACITIVE' at height 2 would be about 18.13 wide and shrinks
  // slightly, while 'SOIL' keeps its size.
  return {
    width: 23,
    height: 98,
    svg: [
      path(
        fork
          ? 'M0 2Q0 0 2 0H21Q23 0 23 2V94L18 98L14 94V38H9V94L5 98L0 94Z'
          : 'M0 2Q0 0 2 0H21Q23 0 23 2V88L11.5 98L0 88Z',
        { fill: color },
      ),
      fork
        ? path('M3 40V92M20 40V92', { stroke: gold, line: 2 })
        : path('M4 84V34H19V84', { stroke: '#33373c', line: 1.4 }),
      box(5, 3, 13, 5, 0.6, { fill: '#f3f3ec' }),
      fork
        ? ''
        : `${box(6, 13, 6, 5, 0.4, { fill: '#33373c' })}${repeat(4, (step) => box(14, 12 + step * 2.6, 3.4, 1.5, 0.2, { fill: '#b98d5d' }))}`,
      label(fork ? 'SOIL' : 'CAPACITIVE', 11.5, 24, 2, '#fff', 18),
    ].join(''),
  };
}

export function rain(look: Look): Drawing {
  const red = look.color === 'red';
  // Even bars run from 10 to 48 and touch the upper rail, odd ones from 14 to 52 and touch the
  // lower. This makes two combs that interlock without meeting.
  return {
    width: 40,
    height: 56,
    svg: [
      box(0, 0, 40, 56, 1.4, { fill: red ? '#b8302f' : '#2b2e33' }),
      repeat(9, (step) =>
        path(`M${4 + step * 4} ${step % 2 ? 14 : 10}V${step % 2 ? 52 : 48}`, { stroke: steel, line: 1.5 }),
      ),
      path('M4 10H36M4 52H36', { stroke: steel, line: 1.4 }),
      repeat(red ? 3 : 2, (step) => disc(12 + step * 8, 4, 1.4, { fill: gold })),
    ].join(''),
  };
}

export function loadCell(): Drawing {
  // The four wires leave one point at x 78, hidden under the bar that ends at 80, and spread to
  // between y 32 and 42.2. The near-white wire is drawn in a darker grey.
  return {
    width: 112,
    height: 46,
    svg: [
      ['#c8362c', black, '#2f8f4e', '#f1f2f0']
        .map((color, step) =>
          path(`M78 10C96 ${14 + step * 3} 88 ${30 + step * 3} 112 ${32 + step * 3.4}`, {
            stroke: color === '#f1f2f0' ? '#c9cdca' : color,
            line: 1.3,
          }),
        )
        .join(''),
      box(0, 4, 80, 13, 0.8, { fill: '#d3d8dc', stroke: '#9aa2aa', line: 0.3 }),
      box(29, 5, 22, 11, 0.4, { fill: '#f4f4ee' }),
      disc(34, 10.5, 3.6, { fill: '#8f979f' }),
      disc(46, 10.5, 3.6, { fill: '#8f979f' }),
      repeat(4, (step) => disc([7, 18, 62, 73][step] ?? 0, 10.5, 2, { fill: '#6d747b' })),
    ].join(''),
  };
}

export function finger(look: Look): Drawing {
  const silver = look.color === 'silver';
  // Both variants share these rings around 28, 12. The largest reaches from y 2.5 to 21.5, just
  // inside the dark window; the round variant has its middle at 15 and moves them down by 3.
  const print = repeat(
    6,
    (step) =>
      `<ellipse cx="28" cy="12" rx="${short(1.4 + step * 1.25)}" ry="${short(2 + step * 1.5)}" fill="none" stroke="#7fd0ff" stroke-width="0.5"/>`,
  );
  return {
    width: 56,
    height: silver ? 30 : 24,
    svg: silver
      ? [
          disc(28, 15, 15, { fill: steel, stroke: '#8f979f', line: 0.4 }),
          disc(28, 15, 12, { fill: '#16181b' }),
          disc(28, 15, 12.4, { stroke: '#4aa8ff', line: 1 }),
          `<g transform="translate(0 3)">${print}</g>`,
        ].join('')
      : [
          box(0, 0, 56, 24, 1.6, { fill: '#1d1f22' }),
          box(14, 2, 28, 20, 1, { fill: '#0c2a44' }),
          print,
          repeat(2, (step) => disc(5 + step * 46, 12, 2, { fill: '#4d545b' })),
          label('SENSOR', 8, 20, 1.6, '#8d959c'),
        ].join(''),
  };
}

export function infraredBar(): Drawing {
  // The pale glints sit 2 up and left of each eye's middle and must come after the eyes to be
  // seen.
  return {
    width: 45,
    height: 19,
    svg: [
      box(0, 0, 45, 16, 1.4, { fill: '#26292d' }),
      disc(12, 8, 5.8, { fill: '#3c1b24' }),
      disc(32, 8, 5.8, { fill: '#1a2230' }),
      disc(10, 6, 1.6, { fill: '#fff', opacity: 0.3 }),
      disc(30, 6, 1.6, { fill: '#fff', opacity: 0.3 }),
      box(16, 15, 13, 4, 0.5, { fill: '#f3f3ec' }),
    ].join(''),
  };
}

/** A threaded metal body with a hexagon: pressure and proximity sensors. */
export function threaded(look: Look): Drawing {
  const proximity = look.color === 'yellow';
  // One flag switches every part together. The thread lines must stay on their metal: 24 lines run
  // from 6 to 54.3 on a body from 4 to 56, and 5 lines from 2 to 10.4 on an end 16 wide.
  return {
    width: 106,
    height: 58,
    svg: [
      cord(64, 11, black, 3),
      proximity ? box(0, 4, 5, 14, 1, { fill: '#e2761b' }) : box(0, 6, 16, 10, 0.6, { fill: '#cfa64a' }),
      box(proximity ? 4 : 15, 2, proximity ? 52 : 12, 18, 0.6, { fill: steel }),
      repeat(proximity ? 24 : 5, (step) =>
        path(`M${short((proximity ? 6 : 2) + step * 2.1)} ${proximity ? 2 : 6}v${proximity ? 18 : 10}`, {
          stroke: proximity ? '#8f979f' : '#9b7a2c',
          line: 0.5,
        }),
      ),
      proximity
        ? box(24, 0, 8, 22, 0.8, { fill: '#dfe3e6', stroke: '#8f979f', line: 0.3 })
        : box(27, 3, 32, 16, 1, { fill: black }),
      box(56, 6, 10, 10, 1, { fill: proximity ? '#2b62b8' : black }),
    ].join(''),
  };
}

export function lightResistor(): Drawing {
  // The legs start at y 4, under the disc that reaches 5.2, so they seem to come out from behind
  // it.
  return {
    width: 5.2,
    height: 14,
    svg: [
      path('M1.7 4V13.6M3.5 4V13.6', { stroke: steel, line: 0.5 }),
      disc(2.6, 2.6, 2.6, { fill: '#ecdfc4', stroke: '#b9a878', line: 0.2 }),
      path('M0.9 1.4h3.2v0.9H1.1v0.9h3v0.9H1.4', { stroke: '#b0432a', line: 0.42 }),
    ].join(''),
  };
}

export function doorSensor(): Drawing {
  // `wired` only leaves out the text. The cable is drawn separately from x 58, y 6 and 8, so it
  // fits only a half placed at y 0.
  const half = (y: number, wired: boolean) =>
    `${box(0, y, 58, 13, 2, { fill: '#f1f2ef', stroke: '#c2c8c4', line: 0.4 })}${disc(7, y + 6.5, 2.2, { fill: '#c2c8c4' })}${disc(51, y + 6.5, 2.2, { fill: '#c2c8c4' })}${wired ? '' : label('MAGNET', 29, y + 6.5, 3, '#9aa2aa')}`;
  return {
    width: 88,
    height: 44,
    svg: [
      path('M58 6C74 6 66 20 88 22M58 8C72 10 64 24 86 28', { stroke: '#e3e5e2', line: 1.6 }),
      path('M58 6C74 6 66 20 88 22', { stroke: '#c2c8c4', line: 0.6 }),
      half(0, true),
      half(22, false),
    ].join(''),
  };
}

export function floater(): Drawing {
  // One control point lies above the drawing at y -4, but the curve itself rises only to about 1.3
  // and is not cut off. The float comes after the stem, so the stem seems to pass through it.
  return {
    width: 60,
    height: 78,
    svg: [
      path('M20 6C30 -4 50 4 58 12', { stroke: black, line: 1.6 }),
      path('M20 8C30 2 46 10 56 18', { stroke: black, line: 1.6 }),
      box(13, 4, 14, 16, 1, { fill: '#f1f2ef', stroke: '#c2c8c4', line: 0.4 }),
      box(17, 18, 6, 54, 2, { fill: '#e3e5e2', stroke: '#c2c8c4', line: 0.3 }),
      box(5, 38, 30, 22, 6, { fill: '#f7f8f6', stroke: '#c2c8c4', line: 0.5 }),
      box(14, 70, 12, 4, 1, { fill: '#c2c8c4' }),
    ].join(''),
  };
}

export function flow(): Drawing {
  // Each step draws one ridge on both ends. The body comes later and covers x 16 to 52, hiding the
  // inner ridges.
  return {
    width: 100,
    height: 48,
    svg: [
      cord(56, 10, '#c8362c', 1.5),
      box(0, 18, 22, 18, 1, { fill: black }),
      box(46, 18, 22, 18, 1, { fill: black }),
      repeat(8, (step) =>
        path(`M${2 + step * 2.4} 18v18M${48 + step * 2.4} 18v18`, { stroke: '#555c63', line: 0.7 }),
      ),
      box(16, 2, 36, 44, 5, { fill: '#2b2e33' }),
      disc(34, 27, 13, { fill: '#3d4248' }),
      label('FLOW', 34, 9, 4, '#e4e7ea'),
      path('M26 27H42M38 23l4 4l-4 4', { stroke: '#e4e7ea', line: 1.5 }),
    ].join(''),
  };
}

export function clampTransformer(): Drawing {
  // The line where the halves meet is in two pieces, 0 to 8 and 26 to 34, to leave the hole
  // between them open.
  return {
    width: 90,
    height: 60,
    svg: [
      cord(40, 14, black, 2.4),
      box(0, 0, 34, 58, 4, { fill: '#2b62b8' }),
      disc(17, 24, 9, { fill: '#fdfdfd', stroke: '#1a3f7a', line: 1 }),
      path('M0 24H8M26 24H34', { stroke: '#1a3f7a', line: 1 }),
      label('100A', 17, 44, 5, '#e9f1fa'),
    ].join(''),
  };
}

export function forceDisc(): Drawing {
  // The lines are 10 long from y 5 to 13; at those outer two the dark disc is about 10.5 wide, so
  // they just fit.
  return {
    width: 18,
    height: 58,
    svg: [
      disc(9, 9, 9, { fill: '#d9dee2', stroke: '#8f979f', line: 0.4 }),
      disc(9, 9, 6.6, { fill: '#2b2e33' }),
      repeat(5, (step) => path(`M4 ${short(5 + step * 2)}h10`, { stroke: '#6d747b', line: 0.5 })),
      box(6, 17, 6, 32, 0.4, { fill: '#e3e5e2' }),
      path('M7.6 18V57M10.4 18V57', { stroke: '#8f979f', line: 0.9 }),
    ].join(''),
  };
}

export function flexStrip(): Drawing {
  // The last of the 19 segments ends at 2 + 18 * 3.1 + 1.7 = 59.5, short of the strip's end at 62.
  return {
    width: 8,
    height: 74,
    svg: [
      box(0.6, 0, 6.8, 62, 1, { fill: '#26292d' }),
      repeat(19, (step) => box(1.4, 2 + step * 3.1, 5.2, 1.7, 0.2, { fill: gold })),
      path('M2.5 61V73M5.5 61V73', { stroke: steel, line: 0.9 }),
    ].join(''),
  };
}

export function encoder(): Drawing {
  // 2.094 is about a third of a full turn in radians, so the three screws are spread evenly: the
  // first at 37, 28, the second near 17.5, 39.26.
  return {
    width: 100,
    height: 56,
    svg: [
      cord(46, 12, black, 3),
      disc(24, 28, 24, { fill: '#2b2e33' }),
      disc(24, 28, 17, { fill: steel }),
      disc(24, 28, 9, { fill: '#e3e7ea', stroke: '#8f979f', line: 0.5 }),
      disc(24, 28, 4, { fill: '#9aa2aa' }),
      repeat(3, (step) =>
        disc(24 + 13 * Math.cos(step * 2.094), 28 + 13 * Math.sin(step * 2.094), 1.6, { fill: '#6d747b' }),
      ),
    ].join(''),
  };
}

export function tag(look: Look): Drawing {
  const color = hue(look, 'blue');
  // The ring comes first, so the body hides its lower part. The edge is a quarter darker than the
  // fill: '#1f5fae' becomes '#174783'.
  return {
    width: 30,
    height: 46,
    svg: [
      disc(15, 8, 7, { stroke: steel, line: 1.6 }),
      path('M15 8C22 8 30 16 30 28S23 46 15 46S0 40 0 28S8 8 15 8Z', {
        fill: color,
        stroke: shade(color, -0.25),
        line: 0.4,
      }),
      disc(15, 13, 2, { fill: '#fdfdfd' }),
      disc(15, 30, 9, { fill: shade(color, 0.14) }),
    ].join(''),
  };
}

export function card(): Drawing {
  // The space in the second text has no strokes but still takes a letter's width.
  return {
    width: 86,
    height: 54,
    svg: [
      box(0, 0, 86, 54, 3.4, { fill: '#f4f5f3', stroke: '#c9cdca', line: 0.4 }),
      label('RFID', 43, 22, 8, '#b9bfc5'),
      label('13.56 MHZ', 43, 35, 3.4, '#c9cdd1'),
    ].join(''),
  };
}

export function remote(look: Look): Drawing {
  const white = look.color === 'white';
  // The rows follow from these: 21 keys in 3 columns make 7 rows, 4 keys in 2 columns make 2. The
  // letters 'ABCD' cover just the 4 keys of the dark remote.
  const keys = white ? 21 : 4;
  const columns = white ? 3 : 2;
  return {
    width: 40,
    height: white ? 86 : 60,
    svg: [
      box(0, 0, 40, white ? 86 : 60, 5, {
        fill: white ? '#f1f2ef' : '#26292d',
        stroke: white ? '#c2c8c4' : '#000',
        line: 0.4,
      }),
      repeat(keys, (step) => {
        // Keys sit in the middle of equal columns: 10 and 30 for two, about 6.67, 20 and 33.33 for
        // three.
        const x = (40 * ((step % columns) + 0.5)) / columns;
        const y = (white ? 9 : 16) + Math.floor(step / columns) * (white ? 11 : 22);
        // On the white remote the first three keys, its top row, are red.
        return `${disc(x, y, white ? 4 : 7, { fill: white ? (step < 3 ? '#c8362c' : '#3d4248') : '#4d545b' })}${white ? '' : label('ABCD'[step] ?? '', x, y, 5, '#fff')}`;
      }),
    ].join(''),
  };
}

export function dongle(look: Look): Drawing {
  const color = hue(look, 'red');
  // Text is dark only on silver, which is recognised by its hex value, so a change to silver in
  // the colour table must be made here too. A mark of 11 characters would be 36 wide and shrinks
  // to the 34 of room; an empty mark draws nothing.
  return {
    width: 62,
    height: 19,
    svg: [
      box(46, 3.5, 16, 12, 0.6, { fill: steel, stroke: '#8f979f', line: 0.3 }),
      repeat(2, (step) => box(53, 6 + step * 4.6, 4, 2.4, 0.3, { fill: '#6d747b' })),
      box(0, 0, 47, 19, 1.8, { fill: color, stroke: shade(color, -0.25), line: 0.3 }),
      box(1.4, 1.4, 44, 4, 1, { fill: '#fff', opacity: 0.16 }),
      label(look.mark, 25, 10, 3.6, color === '#c3c9cf' ? '#3a4047' : '#fff', 34),
      repeat(5, (step) => disc(3, 4.4 + step * 2.54, 0.7, { fill: gold })),
    ].join(''),
  };
}

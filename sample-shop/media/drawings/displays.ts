/*
 * Draws display modules as SVG strings: a character panel, small and large screens, digit and dot
 * displays and a ring of lights. An exported function takes its size and options from the Look,
 * falls back to its own defaults, works out its shapes mostly as shares of that size and joins
 * them into a Drawing. The order of the pieces is the painting order, so later ones cover earlier
 * ones. Boards and rows of contacts come from two shared helpers, and nothing is kept between
 * calls.
 */
import type { Drawing } from '../drawing.ts';
import { box, disc, label, place, repeat } from '../ink.ts';
import { colors, type Look } from '../look.ts';
import { boardColor } from './chips.ts';

const gold = '#d9b25f';

function plate(width: number, height: number, color: string): string {
  // Four holes, each 2.4 from two edges, but only when the shorter side is over 20; at exactly 20
  // the list stays empty.
  const holes =
    Math.min(width, height) > 20
      ? [2.4, width - 2.4].flatMap((x) =>
          [2.4, height - 2.4].map((y) => disc(x, y, 1.2, { fill: '#fdfdfd', stroke: gold, line: 0.4 })),
        )
      : [];
  return `${box(0, 0, width, height, 1, { fill: color })}${holes.join('')}`;
}

function pads(count: number, width: number, y: number): string {
  // Half of what the gaps leave over goes on either side: 4 pads on a width of 27 start at 9.69
  // and end at 17.31. The count is not limited here, so the caller must pass one that fits.
  const start = (width - (count - 1) * 2.54) / 2;
  return repeat(count, (step) => disc(start + step * 2.54, y, 0.65, { fill: gold }));
}

/** Characters in rows on a lit panel. */
export function lcd(look: Look): Drawing {
  const { width = 80, height = 36, options } = look;
  // Backlight first, characters second. A missing colour counts as blue, and a name outside the
  // table gets the same blue pair.
  const light = { blue: ['#1d4fd0', '#f2f6ff'], green: ['#9ccb2b', '#22320c'], grey: ['#b9c2ae', '#2a3128'] }[
    look.color ?? 'blue'
  ] ?? ['#1d4fd0', '#f2f6ff'];
  const [back = '', ink = ''] = light;
  const rows = Number(options.get('rows') ?? 2);
  const cols = Number(options.get('cols') ?? 16);
  const buttons = Number(options.get('buttons') ?? 0);
  // Buttons need the bottom strip, so the frame moves up and gets lower: at a height of 36 it ends
  // at 20.88 and the buttons start at 25.92. Without them it ends at 30.6.
  const frame = {
    x: width * 0.05,
    y: height * (buttons ? 0.08 : 0.17),
    width: width * 0.9,
    height: height * (buttons ? 0.5 : 0.68),
  };
  const cell = { width: (frame.width * 0.88) / cols, height: (frame.height * 0.7) / rows };
  const texts = ['HELLO, WORLD!', 'TEMP: 24.5 C', 'HUMIDITY: 41%', 'READY', 'V1.2', 'OK'];
  // One running number covers the grid: with 16 columns, step 17 is row 1, column 1, the E of
  // TEMP. Rows without a text and columns past its end give an empty letter; longer texts are cut
  // at the last column.
  const letters = repeat(rows * cols, (step) => {
    const row = Math.floor(step / cols);
    const x = frame.x + frame.width * 0.06 + (step % cols) * cell.width;
    const y = frame.y + frame.height * 0.15 + row * cell.height;
    const letter = texts[row]?.[step % cols] ?? '';
    const square = box(x, y, cell.width * 0.86, cell.height * 0.86, 0, { fill: ink, opacity: 0.08 });
    return letter.trim()
      ? square + label(letter, x + cell.width * 0.43, y + cell.height * 0.43, cell.height * 0.58, ink)
      : square;
  });
  return {
    width,
    height,
    svg: [
      plate(width, height, boardColor(look.color === 'grey' ? 'blue' : 'green')),
      pads(Math.min(16, Math.floor(width / 3)), width * 0.7, 1.8),
      box(frame.x, frame.y, frame.width, frame.height, 0.8, { fill: '#24272b' }),
      box(
        frame.x + frame.width * 0.035,
        frame.y + frame.height * 0.08,
        frame.width * 0.93,
        frame.height * 0.84,
        0.4,
        { fill: back },
      ),
      letters,
      repeat(
        buttons,
        (step) =>
          `${box(width * (0.12 + step * 0.16), height * 0.72, 7, 7, 0.6, { fill: '#c6ccd2' })}${disc(width * (0.12 + step * 0.16) + 3.5, height * 0.72 + 3.5, 2.1, { fill: '#24272b' })}`,
      ),
    ].join(''),
  };
}

/**
 * The upper and the lower line of text each take a colour, so single-coloured kinds repeat theirs.
 */
const inks: Readonly<Record<string, readonly [string, string]>> = {
  white: ['#f2f7fb', '#f2f7fb'],
  blue: ['#4db4ff', '#4db4ff'],
  yellow: ['#ffd94a', '#4db4ff'],
  color: ['#ff6b4a', '#5be08a'],
};

export function oled(look: Look): Drawing {
  const { width = 27, height = 27 } = look;
  const [first, second] = inks[look.options.get('ink') ?? 'white'] ?? ['#f2f7fb', '#f2f7fb'];
  // Below 16 the board is a strip: four contacts go down the left edge, the screen starts at 5 to
  // clear them, and the pin names are dropped.
  const flat = height < 16;
  const screen = flat
    ? { x: 5, y: 1, width: width - 7, height: height - 2 }
    : { x: 1, y: height * 0.2, width: width - 2, height: height * 0.6 };
  return {
    width,
    height,
    svg: [
      plate(width, height, '#1d3f86'),
      flat ? repeat(4, (step) => disc(2, 2.2 + step * 2.54, 0.65, { fill: gold })) : pads(4, width, 1.8),
      flat ? '' : label('GND VCC SCL SDA', width / 2, 4, 0.8, '#e8eef8', width * 0.6),
      box(screen.x, screen.y, screen.width, screen.height, 0.3, { fill: '#0c0e11' }),
      box(screen.x + 1, screen.y + 1, screen.width - 2, screen.height - 2, 0.2, { fill: '#030405' }),
      label(
        '12:45',
        screen.x + screen.width / 2,
        screen.y + screen.height * 0.3,
        screen.height * 0.24,
        first,
      ),
      label(
        '24.5 C',
        screen.x + screen.width / 2,
        screen.y + screen.height * 0.66,
        screen.height * 0.26,
        second,
      ),
    ].join(''),
  };
}

export function tft(look: Look): Drawing {
  const { width = 70, height = 50, options } = look;
  const paper = options.get('ink') === 'paper';
  const round = options.has('round');
  // Starting at 8% and 78% wide, the screen leaves 14% on the right for the column of contacts.
  const screen = { x: width * 0.08, y: height * 0.08, width: width * 0.78, height: height * 0.84 };
  const middle = { x: screen.x + screen.width / 2, y: screen.y + screen.height / 2 };
  const face = round
    ? `${disc(middle.x, middle.y, screen.height / 2, { fill: '#111417' })}${disc(middle.x, middle.y, screen.height * 0.45, { fill: '#12305f' })}${disc(middle.x, middle.y, screen.height * 0.37, { stroke: '#39d0b5', line: 2 })}`
    : `${box(screen.x, screen.y, screen.width, screen.height, 0.8, { fill: '#111417' })}${box(screen.x + 1.2, screen.y + 1.2, screen.width - 2.4, screen.height - 2.4, 0.3, { fill: paper ? '#e9e9e2' : '#12305f' })}`;
  const ink = paper ? '#24272b' : '#fff';
  const bars = round
    ? ''
    : repeat(5, (step) => {
        // The remainder mixes the heights in a fixed way: steps 0 to 4 give 0, 2, 4, 1, 3, so bars
        // of 14, 26, 38, 20 and 32% of the screen. They stand on a line at 88%, and the tallest
        // reaches up to 50%, below the temperature.
        const high = screen.height * (0.14 + ((step * 7) % 5) * 0.06);
        const fill = paper
          ? '#24272b'
          : (['#39d0b5', '#f5c542', '#ff6b5e', '#5aa9ff', '#9b7bff'][step] ?? '#fff');
        return box(
          screen.x + screen.width * (0.12 + step * 0.16),
          screen.y + screen.height * 0.88 - high,
          screen.width * 0.1,
          high,
          0.3,
          { fill },
        );
      });
  return {
    width,
    height,
    svg: [
      plate(width, height, boardColor(round || paper ? 'black' : 'red')),
      repeat(Math.min(14, Math.floor(height / 3)), (step) =>
        disc(width - 2, 3 + step * 2.54, 0.65, { fill: gold }),
      ),
      face,
      label(
        '24.5 C',
        middle.x,
        screen.y + screen.height * (round ? 0.5 : 0.3),
        screen.height * (round ? 0.13 : 0.18),
        ink,
      ),
      bars,
    ].join(''),
  };
}

/** Seven bars for each digit, the dark ones faintly visible. */
export function segment(look: Look): Drawing {
  const { width = 50, height = 19, options } = look;
  const digits = Number(options.get('digits') ?? 4);
  const light = colors[options.get('ink') ?? 'red'] ?? '#b8302f';
  // Three names get a brighter tone than the general palette; others use that palette, and unknown
  // ones the fixed red above.
  const glow = { red: '#ff4136', green: '#3df07a', blue: '#4aa8ff' }[options.get('ink') ?? 'red'] ?? light;
  const pins = options.get('pins')?.split(',') ?? [];
  const board = pins.length > 0;
  // Named pins turn the bare display into a board, and the face shrinks to leave them a strip at
  // the bottom: 4 high on a board of 19, 7 on one over 20.
  const face = board
    ? { x: 1.5, y: 1, width: width - 3, height: height - (height > 20 ? 8 : 5) }
    : { x: 0, y: 0, width, height };
  const cell = face.width / digits;
  const size = Math.min(face.height * 0.72, cell * 1.35);
  // Eight digits are the most this can show. The list of lit bars follows the same order, so the
  // two must change together.
  const value = '12345678'.slice(0, digits);
  const lit = ['bc', 'abged', 'abgcd', 'fgbc', 'afgcd', 'afgedc', 'abc', 'abcdefg'];
  const digit = (on: string, step: number) => {
    const wide = size * 0.5;
    const x = face.x + cell * step + (cell - wide) / 2;
    const y = face.y + (face.height - size) / 2;
    const thick = size * 0.1;
    const half = size / 2;
    // Left, top, width and height of each bar. At a size of 10 the thickness is 1: f runs from 1
    // to 4.5, g to 5.5, e to 9 and d to 10, so they follow one another without overlapping.
    const bars: Readonly<Record<string, readonly [number, number, number, number]>> = {
      a: [thick, 0, wide - 2 * thick, thick],
      g: [thick, half - thick / 2, wide - 2 * thick, thick],
      d: [thick, size - thick, wide - 2 * thick, thick],
      f: [0, thick, thick, half - 1.5 * thick],
      b: [wide - thick, thick, thick, half - 1.5 * thick],
      e: [0, half + thick / 2, thick, half - 1.5 * thick],
      c: [wide - thick, half + thick / 2, thick, half - 1.5 * thick],
    };
    return Object.entries(bars)
      .map(([name, [left, top, across, down]]) =>
        box(x + left, y + top, across, down, thick * 0.3, { fill: on.includes(name) ? glow : '#4a4245' }),
      )
      .join('');
  };
  const step = Math.min(2.54, (width - 2) / Math.max(1, pins.length));
  return {
    width,
    height,
    svg: [
      board ? plate(width, height, boardColor('blue')) : '',
      box(face.x, face.y, face.width, face.height, 0.6, { fill: '#1a1718' }),
      [...value].map((_, place) => digit(lit[place] ?? 'bc', place)).join(''),
      pins
        .map((name, pin) => {
          const x = width / 2 + (pin - (pins.length - 1) / 2) * step;
          return `${disc(x, height - 1.4, 0.7, { fill: gold })}${label(name, x, height - 3, 0.8, '#eef3fa', step * 0.9)}`;
        })
        .join(''),
    ].join(''),
  };
}

export function matrix(look: Look): Drawing {
  const { width = 32, height = 32 } = look;
  // One tile for about 32 of width, but at least one; the side then adapts so that whole tiles
  // fill the width: 100 gives 3 tiles of 33.3.
  const tiles = Math.max(1, Math.round(width / 32));
  const side = width / tiles;
  const heart = [
    '01100110',
    '11111111',
    '11111111',
    '11111111',
    '01111110',
    '00111100',
    '00011000',
    '00000000',
  ];
  // Tile by tile, 64 dots each: step 75 is tile 1, row 1, column 3.
  const dots = repeat(tiles * 64, (step) => {
    const tile = Math.floor(step / 64);
    const column = step % 8;
    const row = Math.floor((step % 64) / 8);
    const on = heart[row]?.[column] === '1';
    return disc(tile * side + side * (0.08 + column * 0.12), side * (0.08 + row * 0.12), side * 0.045, {
      fill: on ? '#ff4136' : '#57474a',
    });
  });
  // More than 4 of height beyond the tiles means a board below them, with plate, chip and
  // contacts; the default 32 by 32 shows bare tiles.
  return {
    width,
    height,
    svg: [
      height > side + 4 ? plate(width, height, boardColor('blue')) : '',
      repeat(tiles, (tile) => box(tile * side + 0.2, 0.2, side - 0.4, side - 0.4, 0.5, { fill: '#1a1718' })),
      dots,
      height > side + 4
        ? place(
            `${box(0, 0, 18, 6, 0.3, { fill: '#24272b' })}${label('MAX7219', 9, 3, 1.8, '#d5d9dd')}`,
            (width - 18) / 2,
            side + 5,
          )
        : '',
      height > side + 4 ? pads(5, width, height - 2) : '',
    ].join(''),
  };
}

export function ledRing(look: Look): Drawing {
  const size = Number(look.words[0] ?? 50);
  const count = Number(look.options.get('count') ?? 12);
  const middle = size / 2;
  const lights = ['#ff4136', '#ffb02e', '#ffe14a', '#3df07a', '#4aa8ff', '#a06bff'];
  return {
    width: size,
    height: size,
    svg: [
      disc(middle, middle, middle - 3.4, { stroke: '#1c1e21', line: 6.8 }),
      repeat(count, (step) => {
        // Drawn above the origin, 1 inside the outer edge, so that the next call can turn it about
        // the centre and shift it into place. The colour index splits the ring in six: with 12
        // lights, two neighbours share a colour.
        const light = place(
          `${box(-2.5, 0, 5, 5, 0.4, { fill: '#f5f5f0' })}${disc(0, 2.5, 1.7, { fill: lights[Math.floor((step * 6) / count)] ?? '#fff' })}`,
          0,
          1 - middle,
        );
        return place(light, middle, middle, 1, (step * 360) / count);
      }),
    ].join(''),
  };
}

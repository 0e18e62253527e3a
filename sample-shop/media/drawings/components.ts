/*
 * Draws small electronic parts as SVG fragments, each packed with its width and height into a
 * Drawing. The exported functions keep no state: they read colour, words and options from a Look,
 * use defaults where something is missing, and join shapes from the ink helpers into one string.
 * SVG paints in document order, so the sequence of that list decides what covers what. The chip
 * resistor and capacitor share one tape drawing and pass in only the part itself.
 */
import type { Drawing } from '../drawing.ts';
import { box, disc, label, path, place, repeat, shade, short } from '../ink.ts';
import { colors, type Look } from '../look.ts';

const wire = '#bfc5cb';
/**
 * The index is the digit a ring stands for, and the third ring uses the same list for its power of
 * ten, so the order must not change.
 */
const bands = [
  '#1b1b1b',
  '#7a4522',
  '#c8362c',
  '#e07b1f',
  '#ecc72b',
  '#2f8f4e',
  '#2b62b8',
  '#7d4bb0',
  '#8d9399',
  '#f4f4f2',
];

/**
 * The fallback is a palette name and applies only when the look has no colour. A colour name that
 * the palette lacks skips it and gets the dark grey.
 */
function hue(look: Look, fallback: string): string {
  return colors[look.color ?? fallback] ?? '#24272b';
}

/** The value on a reel ("4.7K") as coloured rings. */
function rings(code: string): string[] {
  const number = Number.parseFloat(code) * (code.endsWith('M') ? 1e6 : code.endsWith('K') ? 1e3 : 1);
  // Picks the exponent that leaves two significant digits: 4700 has a logarithm of about 3.67,
  // which floors to 3 and gives 2. Zero and NaN are replaced by 1 first, and the limit of -1 turns
  // 0.5 into 5 tenths.
  const power = Math.max(-1, Math.floor(Math.log10(number || 1)) - 1);
  const digits = Math.round(number / 10 ** power);
  // For 4.7K the digits are 47 and the power is 2, giving bands 4, 7 and 2 before the fixed gold
  // ring. A power of -1 has no index in the list and is shown in gold. An empty code gives NaN
  // digits, so the first two rings become empty strings.
  return [
    bands[Math.floor(digits / 10) % 10] ?? '',
    bands[digits % 10] ?? '',
    power < 0 ? '#c99a35' : (bands[power] ?? ''),
    '#c99a35',
  ];
}

export function resistor(look: Look): Drawing {
  const body = look.color === 'blue' ? '#7fb4d8' : '#dcc08d';
  // The waist spans y 0.7 to 3.7 between bulges that reach from 0.3 to 4.1. The ring heights are
  // matched to this: 3.7 for the outer two on the bulges, 2.9 for those between, so change them
  // together.
  const shape =
    'M9 2.2C9 0.6 10.2 0.2 11.4 0.3C12.6 0.4 13 0.7 14 0.7H20C21 0.7 21.4 0.4 22.6 0.3C23.8 0.2 25 0.6 25 2.2S23.8 4.2 22.6 4.1C21.4 4 21 3.7 20 3.7H14C13 3.7 12.6 4 11.4 4.1C10.2 4.2 9 3.8 9 2.2Z';
  return {
    width: 34,
    height: 4.4,
    svg: [
      path('M0.3 2.2H33.7', { stroke: wire, line: 0.6 }),
      path(shape, { fill: body, stroke: shade(body, -0.3), line: 0.15 }),
      rings(look.words[0] ?? '')
        .map((ring, step) =>
          box(
            [11, 14.4, 16.8, 21.6][step] ?? 0,
            step === 0 || step === 3 ? 0.35 : 0.75,
            1.1,
            step === 0 || step === 3 ? 3.7 : 2.9,
            0,
            { fill: ring },
          ),
        )
        .join(''),
      box(9.8, 0.9, 14.4, 0.7, 0.35, { fill: '#fff', opacity: 0.35 }),
    ].join(''),
  };
}

const chipSizes: Readonly<Record<string, readonly [number, number]>> = {
  '0201': [0.6, 0.3],
  '0402': [1, 0.5],
  '0603': [1.6, 0.8],
  '0805': [2, 1.25],
  '1206': [3.2, 1.6],
  '2512': [6.3, 3.2],
};

/** A surface-mounted resistor or capacitor, lying on its tape of three. */
function taped(look: Look, draw: (width: number, height: number) => string): Drawing {
  // A missing or unknown size falls back to the dimensions of 0805.
  const [width, height] = chipSizes[look.options.get('size') ?? ''] ?? [2, 1.25];
  // Tape and holes are multiples of the chip, so proportions hold at any size. For 0805 a cell is
  // 3.8 wide and 2.375 high.
  const cell = height * 1.9;
  const wide = width * 1.9;
  return {
    width: wide * 3,
    height: cell * 1.9,
    svg: [
      box(0, 0, wide * 3, cell * 1.9, cell * 0.05, { fill: '#e9e4d6', stroke: '#c9c2ac', line: cell * 0.02 }),
      repeat(6, (step) =>
        disc(wide * (0.25 + step * 0.5), cell * 0.3, cell * 0.15, {
          fill: '#fdfdfc',
          stroke: '#c9c2ac',
          line: cell * 0.02,
        }),
      ),
      repeat(3, (step) => {
        // Centres the chip in its third of the tape: for 0805 the first starts at (3.8 - 2) / 2 =
        // 0.9, the next at 4.7. The callback draws from 0,0 and must not add an offset itself.
        const x = wide * step + (wide - width) / 2;
        const y = cell * 0.72 + (cell - height) / 2;
        return `${box(x - width * 0.12, y - height * 0.16, width * 1.24, height * 1.32, height * 0.08, { fill: '#cfc8b2' })}${place(draw(width, height), x, y)}`;
      }),
    ].join(''),
  };
}

export function chipResistor(look: Look): Drawing {
  // The dark middle leaves 16% of the width free on either side, where the base shows as metal
  // contacts.
  return taped(look, (width, height) =>
    [
      box(0, 0, width, height, height * 0.05, { fill: '#d9dde0' }),
      box(width * 0.16, 0, width * 0.68, height, 0, { fill: '#1c1e21' }),
      label(look.words[0] ?? '', width / 2, height / 2, height * 0.42, '#f1f3f4', width * 0.56),
    ].join(''),
  );
}

export function chipCapacitor(look: Look): Drawing {
  return taped(look, (width, height) =>
    [
      box(0, 0, width, height, height * 0.08, { fill: '#d9dde0' }),
      box(width * 0.22, 0, width * 0.56, height, 0, { fill: '#b98d5d' }),
      box(width * 0.22, height * 0.1, width * 0.56, height * 0.18, 0, { fill: '#fff', opacity: 0.2 }),
    ].join(''),
  );
}

export function ecap(look: Look): Drawing {
  const { width = 10, height = 17, options } = look;
  const color = hue(look, 'black');
  const stripe = shade(color, 0.75);
  // The 12 extra units hold the leads, which start 1 unit inside the can. The left one ends at
  // height + 11.5, the right one, nearer the stripe, at height + 8.5. Both texts are turned by -90
  // degrees, so their last argument is a share of the height.
  return {
    width,
    height: height + 12,
    svg: [
      box(width * 0.28, height - 1, 0.6, 12.5, 0.2, { fill: wire }),
      box(width * 0.66, height - 1, 0.6, 9.5, 0.2, { fill: wire }),
      box(0, 0, width, height, width * 0.1, { fill: color }),
      box(width * 0.06, 0, width * 0.88, height * 0.055, width * 0.05, { fill: '#c9ced3' }),
      box(width * 0.72, height * 0.06, width * 0.2, height * 0.9, 0, { fill: stripe }),
      repeat(3, (step) =>
        box(width * 0.76, height * (0.2 + step * 0.28), width * 0.12, height * 0.03, 0, { fill: color }),
      ),
      box(width * 0.08, height * 0.07, width * 0.1, height * 0.88, 0.3, { fill: '#fff', opacity: 0.12 }),
      place(
        label(options.get('label') ?? '', 0, 0, width * 0.2, '#f0e4c0', height * 0.72),
        width * 0.48,
        height * 0.5,
        1,
        -90,
      ),
      place(
        label(options.get('volts') ?? '', 0, 0, width * 0.15, '#f0e4c0', height * 0.5),
        width * 0.22,
        height * 0.5,
        1,
        -90,
      ),
    ].join(''),
  };
}

/** Round, flat and dipped in lacquer: ceramic capacitors, varistors and resettable fuses. */
export function coated(look: Look): Drawing {
  const color = hue(look, 'amber');
  return {
    width: 9,
    height: 21,
    svg: [
      path('M3 7.5C3 10 2.2 10 2.2 12V20.5M6 7.5C6 10 6.8 10 6.8 12V20.5', { stroke: wire, line: 0.6 }),
      path('M4.5 0.2C7.2 0.2 8.9 2 8.9 4.6S7.2 9.4 4.5 9.4S0.1 7.2 0.1 4.6S1.8 0.2 4.5 0.2Z', {
        fill: color,
        stroke: shade(color, -0.25),
        line: 0.15,
      }),
      disc(3.2, 3, 1.3, { fill: '#fff', opacity: 0.18 }),
      label(look.options.get('label') ?? '', 4.5, 4.8, 1.7, shade(color, -0.7), 6.4),
    ].join(''),
  };
}

export function film(look: Look): Drawing {
  const color = hue(look, 'red');
  return {
    width: 15,
    height: 20,
    svg: [
      path('M3 10V19.5M12 10V19.5', { stroke: wire, line: 0.7 }),
      box(0, 0, 15, 11, 1.4, { fill: color, stroke: shade(color, -0.25), line: 0.2 }),
      box(0.8, 0.8, 13.4, 2, 0.8, { fill: '#fff', opacity: 0.16 }),
      label(look.options.get('label') ?? '', 7.5, 6, 3, shade(color, -0.65), 12),
    ].join(''),
  };
}

/**
 * Takes no look: the rings are fixed and encode no value, unlike those of the resistor.
 */
export function inductor(): Drawing {
  return {
    width: 32,
    height: 5,
    svg: [
      path('M0.3 2.5H31.7', { stroke: wire, line: 0.6 }),
      box(9, 0.2, 14, 4.6, 2.2, { fill: '#7fae74', stroke: '#4e7a45', line: 0.15 }),
      ['#7a4522', '#1b1b1b', '#7a4522', '#c99a35']
        .map((ring, step) => box(11 + step * 2.8, 0.3, 1.1, 4.4, 0, { fill: ring }))
        .join(''),
    ].join(''),
  };
}

export function coilBox(look: Look): Drawing {
  // Only the presence of the option counts. When open, a dark disc over the copper one leaves a
  // visible winding between radius 2.6 and 3.9.
  const open = look.options.has('open');
  return {
    width: 10,
    height: 10,
    svg: [
      box(0, 0, 10, 10, open ? 2.5 : 1, { fill: '#43484e' }),
      open ? disc(5, 5, 3.9, { fill: '#b8703a' }) : disc(5, 5, 4.1, { fill: '#52585f' }),
      open ? disc(5, 5, 2.6, { fill: '#43484e' }) : '',
      label(look.options.get('label') ?? '', 5, 5, open ? 1.6 : 2.4, '#e4e7ea', 6),
    ].join(''),
  };
}

export function toroid(): Drawing {
  // Places 22 turns from 15 to 330 degrees in steps of 15, leaving a gap near the bottom where the
  // leads come out. A turn reaches from radius 6.2 to 13.6 and so wraps over both edges of the
  // core, 7 to 12.4.
  const coils = repeat(22, (step) =>
    place(
      box(-1.1, 6.2, 2.2, 7.4, 1, { fill: '#c9793f', stroke: '#8e4f24', line: 0.25 }),
      14,
      14,
      1,
      (step * 330) / 22 + 15,
    ),
  );
  // The coils go last, because the light disc that forms the hole would otherwise cover their
  // inner ends.
  return {
    width: 28,
    height: 36,
    svg: [
      path('M11 25V35.5M17 25V35.5', { stroke: '#c9793f', line: 1.3 }),
      disc(14, 14, 12.4, { fill: '#e1c23a' }),
      disc(14, 14, 7, { fill: '#fbfbfa' }),
      coils,
    ].join(''),
  };
}

export function crystal(look: Look): Drawing {
  const text = look.words.find((word) => /^[0-9]/.test(word)) ?? '';
  if (look.words.includes('smd') || look.words.includes('square')) {
    // If both words are present, smd wins. All lengths scale from this number: 3.2 gives a case of
    // 4.16 by 3.2.
    const size = look.words.includes('smd') ? 3.2 : 12;
    return {
      width: size * 1.3,
      height: size,
      svg: `${box(0, 0, size * 1.3, size, size * 0.08, { fill: '#c3a24f' })}${box(size * 0.08, size * 0.08, size * 1.14, size * 0.84, size * 0.06, { fill: '#d5dade' })}${label(text, size * 0.65, size / 2, size * 0.24, '#4c545c', size)}`,
    };
  }
  return {
    width: 11.2,
    height: 17,
    svg: [
      path('M3.2 4V16.5M8 4V16.5', { stroke: wire, line: 0.5 }),
      box(0, 0, 11.2, 4.8, 2.4, { fill: '#d5dade', stroke: '#959da4', line: 0.2 }),
      box(0.8, 0.7, 9.6, 3.4, 1.7, { stroke: '#fff', line: 0.3 }),
      label(text, 5.6, 2.4, 1.3, '#4c545c', 7.4),
    ].join(''),
  };
}

export function diode(look: Look): Drawing {
  // Only the plastic body carries the label; its centre at 16.2 is midway between the band and the
  // right edge.
  const glass = look.words.includes('glass');
  return {
    width: 30,
    height: 4.2,
    svg: [
      path('M0.3 2.1H29.7', { stroke: wire, line: 0.7 }),
      glass
        ? `${box(10.5, 0.6, 9, 3, 1.3, { fill: '#d98f56', stroke: '#9c5a2c', line: 0.2 })}${box(11.6, 0.6, 1.2, 3, 0, { fill: '#1c1e21' })}${box(14.3, 1.4, 2.6, 1.4, 0.3, { fill: '#8e4f24' })}`
        : `${box(9.5, 0, 11, 4.2, 0.4, { fill: '#26292d' })}${box(10.4, 0, 1.5, 4.2, 0, { fill: '#d9dde0' })}${label(look.options.get('label') ?? '', 16.2, 2.1, 1.3, '#dfe3e6', 7)}`,
    ].join(''),
  };
}

export function chipDiode(look: Look): Drawing {
  return {
    width: 5.4,
    height: 2.8,
    svg: [
      box(0, 0.7, 5.4, 1.4, 0, { fill: '#cfd5da' }),
      box(0.5, 0, 4.4, 2.8, 0.1, { fill: '#2a2d31' }),
      box(0.8, 0, 0.5, 2.8, 0, { fill: '#d9dde0' }),
      label(look.options.get('label') ?? '', 3, 1.4, 0.9, '#dfe3e6', 2.9),
    ].join(''),
  };
}

export function led(look: Look): Drawing {
  // A given first word must be numeric, since most lengths derive from it. The default 5 gives a
  // drawing of 6 by 17.
  const size = Number(look.words[0] ?? 5);
  const color = hue(look, 'red');
  const clear = look.options.has('clear');
  // A clear lens stays pale whatever the colour, so the tint shows only in the inner disc, painted
  // at 0.85 instead of 0.3.
  const body = clear ? '#e3eaee' : shade(color, 0.08);
  const half = size / 2;
  // For size 5 the lens rises from y 7.5 to 2.5 and closes in a half circle of radius 2.5 that
  // touches 0. The leads start at 7.5, behind the rim that covers 7.1 to 8.
  return {
    width: size * 1.2,
    height: size * 1.6 + 9,
    svg: [
      box(size * 0.38, size * 1.5, 0.55, 8.8, 0.1, { fill: wire }),
      box(size * 0.72, size * 1.5, 0.55, 7.2, 0.1, { fill: wire }),
      path(
        `M${short(size * 0.1)} ${short(size * 1.5)}V${short(half)}a${short(half)} ${short(half)} 0 0 1 ${short(size)} 0V${short(size * 1.5)}Z`,
        { fill: body, stroke: shade(body, -0.25), line: 0.1 },
      ),
      box(0, size * 1.42, size * 1.2, size * 0.18, size * 0.05, { fill: shade(body, -0.12) }),
      path(
        `M${short(size * 0.36)} ${short(size * 1.4)}V${short(size * 0.85)}L${short(size * 0.62)} ${short(size * 0.7)}V${short(size * 0.95)}`,
        { stroke: clear ? '#9aa2aa' : shade(body, -0.35), line: size * 0.05 },
      ),
      disc(size * 0.6, size * 0.75, size * 0.24, { fill: color, opacity: clear ? 0.85 : 0.3 }),
      path(
        `M${short(size * 0.28)} ${short(size * 1.2)}V${short(size * 0.55)}a${short(size * 0.3)} ${short(size * 0.3)} 0 0 1 ${short(size * 0.16)}-${short(size * 0.26)}`,
        { stroke: '#fff', line: size * 0.07, opacity: 0.6 },
      ),
    ].join(''),
  };
}

export function chipLed(look: Look): Drawing {
  const color = hue(look, 'red');
  return {
    width: 5,
    height: 5,
    svg: [
      repeat(
        3,
        (step) =>
          `${box(-0.4, 0.7 + step * 1.3, 0.9, 0.8, 0, { fill: '#cfd5da' })}${box(4.5, 0.7 + step * 1.3, 0.9, 0.8, 0, { fill: '#cfd5da' })}`,
      ),
      box(0, 0, 5, 5, 0.3, { fill: '#f3f3ee', stroke: '#c8c8be', line: 0.1 }),
      disc(2.5, 2.5, 2, { fill: shade(color, 0.25) }),
      disc(2.1, 2, 0.6, { fill: '#fff', opacity: 0.6 }),
    ].join(''),
  };
}

export function powerLed(look: Look): Drawing {
  const color = hue(look, 'white');
  // The word selects base, plate and light in three separate places, which have to stay in step.
  const star = look.words.includes('star');
  const base = star
    ? path('M10 0L18.7 5V15L10 20L1.3 15V5Z', { fill: '#f1f2f0', stroke: '#b7bcb8', line: 0.3 })
    : box(0, 0, 20, 20, 1, { fill: '#d9b25f', stroke: '#a8842f', line: 0.3 });
  return {
    width: 20,
    height: 20,
    svg: [
      base,
      star ? disc(10, 10, 4.4, { fill: '#d6dadb' }) : box(3, 3, 14, 14, 0.6, { fill: '#f4f4ee' }),
      star
        ? disc(10, 10, 3.3, { fill: shade(color, 0.2) })
        : box(4.4, 4.4, 11.2, 11.2, 0.4, { fill: shade(color, 0.2) }),
      disc(8.8, 8.8, 1, { fill: '#fff', opacity: 0.7 }),
    ].join(''),
  };
}

/** A reel of strip, seen from above. */
export function strip(look: Look): Drawing {
  const color = hue(look, 'white');
  const rainbow = [colors.red, colors.green, colors.blue, colors.yellow, colors.purple];
  // Radii run 57, 50, 43, 36, 29 with a line of 6, so neighbours stay 1 apart and the last clears
  // the hub of radius 25.
  const turns = repeat(5, (ring) =>
    disc(60, 60, 57 - ring * 7, { stroke: ring % 2 ? '#f6f6f2' : '#e6e7e2', line: 6 }),
  );
  // Steps of 12 degrees close the circle after 30 lights, and their distance of 53.5 to 59.5 puts
  // them on the outermost ring.
  const lights = repeat(30, (step) => {
    // The presence of the option alone turns on the five-colour cycle; its value is not read.
    const light = look.options.get('color') ? (rainbow[step % 5] ?? color) : color;
    return place(
      `${box(-3, 53.5, 6, 6, 0.6, { fill: '#fbfbf6', stroke: '#cfcfc4', line: 0.3 })}${disc(0, 56.5, 2, { fill: light })}`,
      60,
      60,
      1,
      step * 12,
    );
  });
  return {
    width: 120,
    height: 120,
    svg: `${turns}${disc(60, 60, 25, { fill: '#33373c' })}${disc(60, 60, 18, { fill: '#fbfbfa' })}${lights}`,
  };
}

export function fuse(look: Look): Drawing {
  const length = Number(look.words[0] ?? 20);
  const white = look.color === 'white';
  // The caps are 5 wide and the tube starts 3 in, so they hide its ends and those of the wire. At
  // length 20 the wire runs from 4 to 16, and a patch in the tube's colour from 6.8 to 13.2 keeps
  // it from crossing the label.
  return {
    width: length,
    height: 5.2,
    svg: [
      box(3, 0.4, length - 6, 4.4, 0.4, {
        fill: white ? '#f3f3ef' : '#dbe8ee',
        stroke: '#aebbc2',
        line: 0.15,
      }),
      white ? '' : path(`M4 2.6H${short(length - 4)}`, { stroke: '#8a9299', line: 0.35 }),
      box(0, 0, 5, 5.2, 0.6, { fill: '#cbd1d6', stroke: '#8f979f', line: 0.15 }),
      box(length - 5, 0, 5, 5.2, 0.6, { fill: '#cbd1d6', stroke: '#8f979f', line: 0.15 }),
      box(length / 2 - 3.2, 1.2, 6.4, 2.8, 0.4, { fill: white ? '#f3f3ef' : '#dbe8ee' }),
      label(look.options.get('label') ?? '', length / 2, 2.6, 1.9, '#4c545c', 5.6),
    ].join(''),
  };
}

export function blade(look: Look): Drawing {
  const color = hue(look, 'red');
  return {
    width: 19,
    height: 19,
    svg: [
      box(2, 8, 4, 11, 0.3, { fill: '#cbd1d6' }),
      box(13, 8, 4, 11, 0.3, { fill: '#cbd1d6' }),
      box(0, 0, 19, 11, 1.4, { fill: color, opacity: 0.92 }),
      box(2.4, 1.6, 14.2, 4, 0.6, { fill: '#fff', opacity: 0.2 }),
      label(look.options.get('label') ?? '', 9.5, 5.6, 4, '#fff', 13),
    ].join(''),
  };
}

/** Knobs and trimmers. */
export function potentiometer(look: Look): Drawing {
  // Colour chooses the kind of part here, not a tint, and only the blue form prints this text.
  const mark = look.options.get('label') ?? '';
  if (look.color === 'blue')
    return {
      width: 9.6,
      height: 15,
      svg: [
        path('M2.3 9V14.6M4.8 9V14.6M7.3 9V14.6', { stroke: wire, line: 0.5 }),
        box(0, 0, 9.6, 10, 0.4, { fill: '#2c62b8' }),
        disc(7.9, 1.8, 1.2, { fill: '#d9b25f' }),
        path('M7.1 1.8h1.6', { stroke: '#8a6a22', line: 0.35 }),
        label(mark, 4.6, 5.6, 2.4, '#e6eefb', 7.4),
      ].join(''),
    };
  if (look.color === 'orange')
    return {
      width: 7,
      height: 8,
      svg: [
        box(0, 1, 7, 6, 0.6, { fill: '#3a3f45' }),
        disc(3.5, 4, 2.7, { fill: '#e2761b' }),
        path('M3.5 2.2v3.6M1.7 4h3.6', { stroke: '#fff', line: 0.6 }),
      ].join(''),
    };
  if (look.color === 'black')
    return {
      width: 88,
      height: 14,
      svg: [
        box(0, 1, 88, 12, 0.8, { fill: '#c3c9cf', stroke: '#8f979f', line: 0.3 }),
        box(8, 6, 72, 2, 0.8, { fill: '#24272b' }),
        box(38, 0, 9, 14, 1, { fill: '#24272b' }),
        path('M42.5 1v12', { stroke: '#f4f6f7', line: 0.9 }),
      ].join(''),
    };
  // Reached for any other colour and for none. The twelve ticks, 30 degrees apart, end at radius
  // 3, the edge of the knob's inner disc.
  return {
    width: 17,
    height: 36,
    svg: [
      box(3.2, 22, 1.6, 13, 0.3, { fill: wire }),
      box(7.7, 22, 1.6, 13, 0.3, { fill: wire }),
      box(12.2, 22, 1.6, 13, 0.3, { fill: wire }),
      box(1, 18, 15, 7, 0.5, { fill: '#b5793a' }),
      disc(8.5, 11.5, 8.5, { fill: '#c3c9cf', stroke: '#8f979f', line: 0.3 }),
      disc(8.5, 11.5, 4, { fill: '#9aa2aa' }),
      disc(8.5, 11.5, 3, { fill: '#eceff1', stroke: '#7f878e', line: 0.3 }),
      repeat(12, (step) =>
        place(path('M0 2.4V3', { stroke: '#7f878e', line: 0.3 }), 8.5, 11.5, 1, step * 30),
      ),
    ].join(''),
  };
}

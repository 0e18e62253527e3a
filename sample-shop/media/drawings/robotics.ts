/*
 * Draws motors, robot parts, boards, cases and fasteners as SVG fragments. A function turns a
 * look, or nothing where the artwork is fixed, into a width, a height and an svg string joined
 * from ink helper shapes. Words and options arrive by name and are converted to numbers where they
 * set a size or count; the rest of such a drawing is then derived from that number. Parts that
 * turn about a point are drawn around the origin and moved by place. Order matters throughout,
 * because later shapes cover earlier ones.
 */
import type { Drawing } from '../drawing.ts';
import { box, disc, label, path, place, repeat, shade, short } from '../ink.ts';
import { colors, type Look } from '../look.ts';

const steel = '#c6ccd2';
/**
 * Has the same value as the constant in power-and-tools.ts but is separate from it, so a change
 * has to be made in both to keep the two sets of drawings alike.
 */
const black = '#232529';

/**
 * Falls back by name when the look has no colour, then to black when the table has no such name.
 * An enclosure with an unlisted colour therefore turns black, not grey.
 */
function hue(look: Look, fallback: string): string {
  return colors[look.color ?? fallback] ?? black;
}

/**
 * Draws a bundle of wires, one per ink, from (x, y) to a point 30 right and 18 down. Starts are
 * 1.6 apart and ends 1.8, while the control points are shared, so the strands follow one bend. An
 * empty list gives an empty string. Callers put it first in their svg so that the body hides the
 * starts.
 */
function tails(x: number, y: number, inks: readonly string[]): string {
  return inks
    .map((ink, step) =>
      path(
        `M${x} ${short(y + step * 1.6)}C${x + 20} ${y - 4} ${x + 8} ${y + 20} ${x + 30} ${short(y + 18 + step * 1.8)}`,
        { stroke: ink, line: 1.5 },
      ),
    )
    .join('');
}

export function servo(look: Look): Drawing {
  const color = hue(look, 'blue');
  // The mounting ears are one strip from x = 0 to 48, and the case painted over it leaves 6 units
  // showing on either side. The horn's box is centred on the origin, so place can tilt it by -28
  // about its own middle before it lands on the shaft at (16, 7).
  return {
    width: 72,
    height: 46,
    svg: [
      tails(40, 26, ['#7a4522', '#c8362c', '#e07b1f']),
      box(0, 19, 48, 4, 0.6, { fill: shade(color, -0.12) }),
      disc(3, 21, 1.2, { fill: '#fdfdfd' }),
      disc(45, 21, 1.2, { fill: '#fdfdfd' }),
      box(6, 9, 36, 34, 1.6, { fill: color, stroke: shade(color, -0.3), line: 0.3 }),
      box(6, 28, 36, 8, 0, { fill: '#f4f5f4', opacity: 0.92 }),
      label(look.mark, 24, 32, 3.6, '#24272b', 30),
      disc(16, 9, 7, { fill: shade(color, 0.12) }),
      place(box(-20, -2.6, 40, 5.2, 2.6, { fill: '#f7f7f3', stroke: '#c9c9bf', line: 0.3 }), 16, 7, 1, -28),
      disc(16, 7, 2.2, { fill: steel }),
    ].join(''),
  };
}

export function stepper(look: Look): Drawing {
  // Checked first and returned early, so the square body below is drawn only without this option.
  // The list has five inks here and four there, and its order is the order of the wires from top
  // to bottom.
  if (look.options.has('round'))
    return {
      width: 80,
      height: 50,
      svg: [
        tails(26, 26, ['#2b62b8', '#dd6f9c', '#ecc72b', '#e07b1f', '#c8362c']),
        box(-3, 10, 36, 8, 4, { fill: steel }),
        disc(15, 14, 14, { fill: '#d9dee2', stroke: '#8f979f', line: 0.4 }),
        disc(15, 9, 4.4, { fill: '#cfa64a' }),
        disc(15, 9, 2.2, { fill: '#e3e7ea' }),
        box(5, 24, 20, 8, 1, { fill: '#2b62b8' }),
      ].join(''),
    };
  // The two octagons leave a darker rim around the face. The corner screws take x from the parity
  // of the step and y from its half: step 2 lands at (5.5, 36.5).
  return {
    width: 78,
    height: 62,
    svg: [
      tails(38, 36, ['#c8362c', '#2b62b8', '#2f8f4e', black]),
      path('M5 0H37L42 5V37L37 42H5L0 37V5Z', { fill: '#3a3f45' }),
      path('M6 2H36L40 6V36L36 40H6L2 36V6Z', { fill: '#b4bac0' }),
      disc(21, 21, 11, { fill: '#d9dee2', stroke: '#8f979f', line: 0.4 }),
      disc(21, 21, 2.6, { fill: '#f4f5f4', stroke: '#6d747b', line: 0.5 }),
      repeat(4, (step) => disc(step % 2 ? 36.5 : 5.5, step < 2 ? 5.5 : 36.5, 1.8, { fill: '#5b636b' })),
    ].join(''),
  };
}

export function gearMotor(look: Look): Drawing {
  // The plain variant is a single can from x = 14 to 82. Otherwise a brass gearbox fills 14 to 38
  // and a shorter can follows up to 78.
  const plain = look.options.has('plain');
  // The choices belong together. The terminals start where the can ends, at 14 + 68 = 82 or 38 +
  // 40 = 78, and the mark sits at its middle, 48 or 58. Moving the can means changing those
  // numbers as well.
  return {
    width: plain ? 98 : 88,
    height: 44,
    svg: [
      box(0, 18, 17, 6, 1, { fill: '#dfe3e6', stroke: '#8f979f', line: 0.3 }),
      plain ? '' : box(14, 5, 24, 32, 1, { fill: '#cfa64a', stroke: '#9b7a2c', line: 0.4 }),
      box(plain ? 14 : 38, plain ? 0 : 6, plain ? 68 : 40, plain ? 42 : 30, 3, {
        fill: '#aab1b8',
        stroke: '#8f979f',
        line: 0.4,
      }),
      box(plain ? 18 : 41, plain ? 5 : 10, plain ? 60 : 34, 5, 2, { fill: '#fff', opacity: 0.5 }),
      label(look.mark, plain ? 48 : 58, 26, 4, '#3a4047', 30),
      box(plain ? 82 : 78, 9, 6, 4, 0.5, { fill: '#c8362c' }),
      box(plain ? 82 : 78, 28, 6, 4, 0.5, { fill: black }),
    ].join(''),
  };
}

/** The yellow motor of every first robot. */
export function yellowMotor(): Drawing {
  // The motor can starts at x = 44 and covers the last 2 units of the gearbox. The strap at x = 54
  // comes last because it runs across the can.
  return {
    width: 72,
    height: 26,
    svg: [
      box(0, 2, 46, 22, 2, { fill: '#f0b920', stroke: '#b98a12', line: 0.4 }),
      disc(12, 13, 4.6, { fill: '#f7f7f3', stroke: '#c9c9bf', line: 0.4 }),
      box(10.6, 9, 2.8, 8, 0.6, { fill: '#dcdcd2' }),
      disc(27, 7, 1.6, { fill: '#b98a12' }),
      disc(27, 19, 1.6, { fill: '#b98a12' }),
      box(44, 4, 24, 18, 2, { fill: steel, stroke: '#8f979f', line: 0.4 }),
      box(66, 9, 6, 8, 1, { fill: '#f7f7f3' }),
      path('M54 2V24', { stroke: '#f7f7f3', line: 2.2 }),
    ].join(''),
  };
}

export function wheel(): Drawing {
  // Tread marks and openings are drawn above the origin and then turned: 36 by 10 degrees and 5 by
  // 72 degrees, both a full circle. The openings use the tyre's ink, so they look cut through
  // though they are painted on the yellow rim.
  return {
    width: 66,
    height: 66,
    svg: [
      disc(33, 33, 33, { fill: '#26292d' }),
      repeat(36, (step) => place(path('M0 -32.5V-27', { stroke: '#4d545b', line: 2 }), 33, 33, 1, step * 10)),
      disc(33, 33, 24, { fill: '#f0b920' }),
      repeat(5, (step) => place(box(-5, -21, 10, 13, 4, { fill: '#26292d' }), 33, 33, 1, step * 72)),
      disc(33, 33, 6, { fill: '#f7d25a' }),
      box(31.5, 29, 3, 8, 0.6, { fill: '#8a6a12' }),
    ].join(''),
  };
}

export function chassis(look: Look): Drawing {
  // Returns a tyre and its rim as one string. The rim is placed relative to the tyre's corner, so
  // the pair moves as a unit.
  const tyre = (x: number, y: number) =>
    `${box(x, y, 14, 34, 4, { fill: '#26292d' })}${box(x + 3, y + 5, 8, 24, 3, { fill: '#f0b920' })}`;
  // Tested before 'four', so a look with both options gets the arm. An arm link is drawn upwards
  // from its joint and turned about it: 70 units at -24 degrees from (75, 138) ends near (47, 74),
  // the next joint, and 60 units at 52 degrees from there ends near (96, 38). The joint list
  // repeats these points, so change a link and its joint together. The joint discs come last to
  // cover the link ends.
  if (look.options.has('arm'))
    return {
      width: 150,
      height: 160,
      svg: [
        box(30, 138, 90, 20, 3, { fill: '#2b2e33' }),
        place(box(-8, -70, 16, 76, 8, { fill: '#33373c' }), 75, 138, 1, -24),
        place(box(-7, -60, 14, 66, 7, { fill: '#3d4248' }), 47, 74, 1, 52),
        place(path('M0 0L-8 -16L-3 -26M0 0L8 -16L3 -26', { stroke: '#2b2e33', line: 5 }), 96, 38, 1, 74),
        [
          [75, 138],
          [47, 74],
          [96, 38],
        ]
          .map(([x = 0, y = 0]) => `${disc(x, y, 10, { fill: '#2b62b8' })}${disc(x, y, 3, { fill: steel })}`)
          .join(''),
      ].join(''),
    };
  const four = look.options.has('four');
  // The plate is translucent and painted after the wheels, so the ball that replaces the rear pair
  // without 'four' shows through it. The tyres stand outside the plate, which spans x = 16 to 134.
  // The ten slots fill two columns and five rows, the last at (98, 146).
  return {
    width: 150,
    height: 210,
    svg: [
      tyre(0, 24),
      tyre(136, 24),
      four ? tyre(0, 152) + tyre(136, 152) : disc(75, 192, 11, { fill: steel, stroke: '#8f979f', line: 1 }),
      box(16, 0, 118, 210, 16, { fill: '#cfe3ee', stroke: '#8fb1c4', line: 1, opacity: 0.82 }),
      repeat(10, (step) =>
        box(36 + (step % 2) * 62, 26 + Math.floor(step / 2) * 30, 16, 5, 2.5, {
          fill: '#fdfdfd',
          stroke: '#8fb1c4',
          line: 0.6,
        }),
      ),
      box(48, 62, 54, 70, 3, { fill: '#26292d' }),
      repeat(4, (step) => box(52 + step * 12, 66, 9, 62, 2, { fill: '#4d545b' })),
    ].join(''),
  };
}

export function brushless(): Drawing {
  // The leads begin at x = 26, inside the can that reaches x = 30, and are painted first so that
  // it hides their starts. Twelve windings turned by 30 degrees close the circle, between the
  // shaft's radius of 5 and the copper ring's 12.
  return {
    width: 60,
    height: 40,
    svg: [
      [black, '#c8362c', '#ecc72b']
        .map((ink, step) =>
          path(`M26 ${20 + step * 3}C42 ${16 + step * 5} 44 ${24 + step * 3} 60 ${20 + step * 6}`, {
            stroke: ink,
            line: 1.8,
          }),
        )
        .join(''),
      disc(15, 18, 15, { fill: '#2b2e33' }),
      disc(15, 18, 12, { fill: '#c8862c' }),
      repeat(12, (step) => place(box(-1.2, -11.5, 2.4, 6, 1, { fill: '#8e4f24' }), 15, 18, 1, step * 30)),
      disc(15, 18, 5, { fill: steel }),
      disc(15, 18, 1.6, { fill: '#6d747b' }),
    ].join(''),
  };
}

export function pump(): Drawing {
  // One path holds both leads, so they share a single ink. They start at x = 38, under the body
  // that is painted next and ends at 40.
  return {
    width: 62,
    height: 46,
    svg: [
      path('M38 10C52 6 50 26 62 24M38 14C50 14 48 32 60 32', { stroke: black, line: 1.3 }),
      box(0, 10, 40, 26, 8, { fill: '#f4f5f2', stroke: '#c2c8c4', line: 0.5 }),
      box(6, 0, 8, 14, 1.5, { fill: '#e3e5e2', stroke: '#c2c8c4', line: 0.5 }),
      repeat(5, (step) => path(`M${4 + step * 2.4} 20v8`, { stroke: '#c2c8c4', line: 0.9 })),
      label('5V', 27, 23, 5, '#9aa2aa'),
    ].join(''),
  };
}

export function valve(): Drawing {
  // One step draws a thread line at both ends of the pipe, at x = 3 to 17.4 and 66 to 80.4, clear
  // of the middle block from 24 to 60. The two terminals rise to y = -5, above the origin.
  return {
    width: 84,
    height: 62,
    svg: [
      box(0, 34, 84, 18, 2, { fill: '#f1f2ef', stroke: '#c2c8c4', line: 0.5 }),
      repeat(7, (step) =>
        path(`M${3 + step * 2.4} 34v18M${66 + step * 2.4} 34v18`, { stroke: '#c2c8c4', line: 0.8 }),
      ),
      box(24, 26, 36, 34, 6, { fill: '#e3e5e2', stroke: '#c2c8c4', line: 0.5 }),
      box(28, 0, 28, 30, 3, { fill: '#26292d' }),
      label('12V', 42, 13, 6, '#e4e7ea'),
      box(34, -5, 4, 7, 0.4, { fill: steel }),
      box(46, -5, 4, 7, 0.4, { fill: steel }),
    ].join(''),
  };
}

export function fan(look: Look): Drawing {
  // The first word is the side length, expected to be numeric, with 60 when it is missing. The
  // parts below are fractions of it, so the drawing scales as a whole.
  const size = Number(look.words[0] ?? 60);
  const middle = size / 2;
  // One blade, drawn around the origin so that it can be turned. At size 60 it reaches from 7.2 to
  // 25.8 units above the centre, inside the opening of radius 27.6.
  const blade = path(
    `M0 ${short(-size * 0.12)}C${short(size * 0.2)} ${short(-size * 0.2)} ${short(size * 0.22)} ${short(-size * 0.36)} ${short(size * 0.06)} ${short(-size * 0.43)}C${short(-size * 0.04)} ${short(-size * 0.34)} ${short(-size * 0.06)} ${short(-size * 0.22)} 0 ${short(-size * 0.12)}Z`,
    { fill: '#4d545b' },
  );
  // Seven copies are spread over 360 degrees, about 51.4 apart. The hub, with a radius of 10.2 at
  // size 60, has to follow them because it covers the blade roots.
  return {
    width: size,
    height: size,
    svg: [
      box(0, 0, size, size, size * 0.07, { fill: '#26292d' }),
      disc(middle, middle, size * 0.46, { fill: '#e9ecee' }),
      repeat(7, (step) => place(blade, middle, middle, 1, (step * 360) / 7)),
      disc(middle, middle, size * 0.17, { fill: '#1b1d20' }),
      label('12V', middle, middle, size * 0.07, '#dfe3e6'),
      repeat(4, (step) =>
        disc(step % 2 ? size * 0.92 : size * 0.08, step < 2 ? size * 0.08 : size * 0.92, size * 0.035, {
          fill: '#fdfdfd',
        }),
      ),
    ].join(''),
  };
}

export function heatSink(): Drawing {
  // Eight fins at a pitch of 2.65 end at x = 20.85, just inside the width of 22. The hole is
  // painted last so that it lies over the fins.
  return {
    width: 22,
    height: 26,
    svg: [
      box(0, 0, 22, 26, 0.6, { fill: '#3a3f45' }),
      repeat(8, (step) => box(0.8 + step * 2.65, 0.8, 1.5, 24.4, 0.3, { fill: '#737b83' })),
      disc(11, 8, 1.8, { fill: '#fdfdfd' }),
    ].join(''),
  };
}

export function plate(look: Look): Drawing {
  // Switches more than the ink: the white plate carries the mark, and the steel one shows a
  // recessed block instead and ignores the mark.
  const white = look.color === 'white';
  return {
    width: 74,
    height: 52,
    svg: [
      path('M38 30C56 30 54 44 74 44', { stroke: '#c8362c', line: 1.8 }),
      path('M38 34C54 36 52 50 72 51', { stroke: black, line: 1.8 }),
      box(0, 0, 40, 40, 1, {
        fill: white ? '#f4f4ef' : steel,
        stroke: white ? '#c9c9bf' : '#8f979f',
        line: 0.4,
      }),
      white
        ? label(look.mark, 20, 20, 3, '#3a4047', 34)
        : `${box(7, 7, 26, 26, 3, { fill: '#dfe3e6', stroke: '#8f979f', line: 0.4 })}${box(15, 7, 10, 20, 1, { fill: '#b4bac0' })}`,
    ].join(''),
  };
}

export function speaker(look: Look): Drawing {
  // The first word is the diameter, 40 when it is missing. The radii derive from half of it.
  const size = Number(look.words[0] ?? 40);
  const middle = size / 2;
  // The four rings lie at 0.44 to 0.71 of the radius, between the centre cap at 0.36 and the cone
  // edge at 0.76. At size 40 that is 8.8 to 14.2 units.
  return {
    width: size,
    height: size,
    svg: [
      disc(middle, middle, middle, { fill: '#3a3f45' }),
      disc(middle, middle, middle * 0.88, { fill: '#26292d' }),
      disc(middle, middle, middle * 0.76, { fill: '#33373c' }),
      repeat(4, (ring) =>
        disc(middle, middle, middle * (0.44 + ring * 0.09), { stroke: '#454b51', line: size * 0.012 }),
      ),
      disc(middle, middle, middle * 0.36, { fill: '#15171a' }),
      disc(middle * 0.88, middle * 0.86, middle * 0.1, { fill: '#fff', opacity: 0.2 }),
    ].join(''),
  };
}

export function buzzer(): Drawing {
  return {
    width: 12,
    height: 12,
    svg: [
      disc(6, 6, 6, { fill: '#1c1e21' }),
      disc(6, 6, 4.8, { fill: '#2b2e33' }),
      disc(6, 6, 1.1, { fill: '#050607' }),
      label('+', 9.2, 3.2, 1.5, '#dfe3e6'),
    ].join(''),
  };
}

export function spacer(look: Look): Drawing {
  const length = Number(look.options.get('length') ?? 10);
  const color = look.color === 'white' ? '#f1f2ef' : '#cfa64a';
  // The threaded stud appears unless the look has the 'round' option or is white. Both the drawing
  // of a piece and the total height depend on this flag.
  const male = !look.options.has('round') && look.color !== 'white';
  // Draws one spacer at offset x. The stud goes below the body, and its six thread lines start 0.8
  // under it and end at 5.3, within the stud's length of 6.
  const one = (x: number) =>
    [
      male ? box(x + 1.6, length, 2.4, 6, 0.3, { fill: shade(color, 0.12) }) : '',
      male
        ? repeat(6, (step) =>
            path(`M${x + 1.6} ${short(length + 0.8 + step * 0.9)}h2.4`, {
              stroke: shade(color, -0.3),
              line: 0.25,
            }),
          )
        : '',
      box(x, 0, 5.6, length, 0.3, { fill: color, stroke: shade(color, -0.25), line: 0.2 }),
      box(x + 1.8, 0, 2, length, 0, { fill: '#fff', opacity: 0.35 }),
    ].join('');
  // Three copies stand 8 apart and are 5.6 wide, so the last ends at 21.6 within the width of
  // 21.8. A length of 10 gives a height of 16 with the stud and 10 without.
  return { width: 5.6 * 3 + 5, height: length + (male ? 6 : 0), svg: repeat(3, (step) => one(step * 8)) };
}

export function screw(look: Look): Drawing {
  const length = Number(look.options.get('length') ?? 10);
  const color = look.color === 'black' ? '#33373c' : '#cdd3d8';
  // The T command mirrors the control point of the Q before it, which makes the head's dome
  // symmetric. Thread lines are 0.7 apart and number round(length * 1.4): for length 10 that is
  // 14, the last ending at y = 12.35, just above the shank's end at 12.4.
  const one = (x: number) =>
    [
      path(`M${x} 2.4Q${x} 0 ${x + 2.8} 0T${x + 5.6} 2.4Z`, {
        fill: color,
        stroke: shade(color, -0.25),
        line: 0.15,
      }),
      box(x + 1.3, 2.4, 3, length, 0.3, { fill: shade(color, -0.08) }),
      repeat(Math.round(length * 1.4), (step) =>
        path(`M${short(x + 1.1)} ${short(2.9 + step * 0.7)}l3.4 0.35`, {
          stroke: shade(color, -0.35),
          line: 0.2,
        }),
      ),
    ].join('');
  // The head takes 2.4 units above the shank, so the height of length + 2.8 leaves 0.4 below the
  // tip.
  return { width: 5.6 * 3 + 5, height: length + 2.8, svg: repeat(3, (step) => one(step * 8)) };
}

export function enclosure(look: Look): Drawing {
  const { width = 100, height = 68 } = look;
  const color = hue(look, 'grey');
  const text = look.options.get('label');
  // The unit for rim, corner radius, screws and line widths, taken from the shorter side so that
  // long cases do not get oversized corners. A case of 100 by 68 gives 4.76.
  const edge = Math.min(width, height) * 0.07;
  // A missing label brings five vent slots into the middle in place of text. White and silver
  // cases get dark text and others white; the test uses the colour's name, not its ink.
  return {
    width,
    height,
    svg: [
      box(0, 0, width, height, edge, { fill: color, stroke: shade(color, -0.25), line: edge * 0.08 }),
      box(edge, edge, width - edge * 2, height - edge * 2, edge * 0.7, { fill: shade(color, 0.12) }),
      repeat(4, (step) => {
        // Screws sit 1.6 edges in from both sides, with parity choosing left or right and the
        // first two steps on top. In a case of 100 by 68, step 1 lands at about (92.4, 7.6).
        const x = step % 2 ? width - edge * 1.6 : edge * 1.6;
        const y = step < 2 ? edge * 1.6 : height - edge * 1.6;
        // The slot starts 0.3 edges left of the centre and is 0.6 long, so it stays centred on the
        // screw head.
        return `${disc(x, y, edge * 0.6, { fill: shade(color, -0.3) })}${path(`M${short(x - edge * 0.3)} ${short(y)}h${short(edge * 0.6)}`, { stroke: '#fff', line: edge * 0.12 })}`;
      }),
      text
        ? label(
            text,
            width / 2,
            height / 2,
            height * 0.12,
            look.color === 'white' || look.color === 'silver' ? '#3a4047' : '#fff',
            width * 0.7,
          )
        : repeat(5, (step) =>
            box(
              width * 0.34 + step * width * 0.07,
              height * 0.42,
              width * 0.03,
              height * 0.16,
              width * 0.015,
              { fill: shade(color, -0.14) },
            ),
          ),
    ].join(''),
  };
}

export function breadboard(look: Look): Drawing {
  const size = Number(look.words[0] ?? 830);
  // The look's colour counts only for size 170; other sizes are off-white whatever it says.
  const color = size === 170 ? hue(look, 'white') : '#f6f6f1';
  // Sizes other than 830 and 400 get 17 columns, not a count worked out from the number.
  const columns = size === 830 ? 60 : size === 400 ? 30 : 17;
  // The rails add 20 units of height and push the main field down by 10. Their holes skip a
  // position after every five: step 5 is drawn where step 6 would be without gaps. With 60 columns
  // a rail has 48 holes, the last at x = 147.24 on a board 158.4 wide.
  const rails = size > 170;
  const width = columns * 2.54 + 6;
  const height = rails ? 55 : 35;
  const top = rails ? 13 : 3;
  // One dark ink gets its own hole colour instead of a shade. The test compares strings, so it
  // works only while the colour table spells that ink in exactly this way.
  const hole = color === '#24272b' ? '#0c0d0f' : shade(color, -0.55);
  return {
    width,
    height,
    svg: [
      box(0, 0, width, height, 1.4, { fill: color, stroke: shade(color, -0.14), line: 0.4 }),
      box(2, top + 13.2, width - 4, 2.6, 0.5, { fill: shade(color, -0.1) }),
      repeat(columns * 10, (step) => {
        // The steps run along a row first, so the quotient by columns is one of ten rows, 0 to 9.
        const row = Math.floor(step / columns);
        // Rows 5 to 9 are moved down by 3.6 to make room for the groove. Row 4 ends 11.16 below
        // top and row 5 starts at 16.3, with the groove between them from 13.2 to 15.8.
        return box(3.6 + (step % columns) * 2.54, top + row * 2.54 + (row > 4 ? 3.6 : 0), 1, 1, 0.1, {
          fill: hole,
        });
      }),
      rails
        ? [3, 8, 46, 51]
            .map(
              (y, line) =>
                `${repeat(Math.floor(columns * 0.8), (step) => box(5 + step * 2.54 + Math.floor(step / 5) * 2.54, y, 1, 1, 0.1, { fill: hole }))}${path(`M4 ${short(y + (line % 2 ? 2.2 : -1.2))}H${short(width - 4)}`, { stroke: line % 2 ? '#2b62b8' : '#c8362c', line: 0.5 })}`,
            )
            .join('')
        : '',
    ].join(''),
  };
}

export function perfBoard(look: Look): Drawing {
  const { width = 70, height = 50 } = look;
  // Copper gives a bare sheet with a translucent diagonal sheen; other colours, or none, give the
  // green board with holes.
  const copper = look.color === 'copper';
  // Takes 5 units off for the margins and fits holes at a pitch of 2.54. The default 70 by 50
  // board gets 25 columns and 17 rows, so 425 holes, the last centred at (64.56, 44.24).
  const columns = Math.floor((width - 5) / 2.54);
  const rows = Math.floor((height - 5) / 2.54);
  return {
    width,
    height,
    svg: copper
      ? [
          box(0, 0, width, height, 0.6, { fill: '#c97b4a' }),
          path(
            `M0 ${short(height * 0.7)}L${short(width * 0.7)} 0H${short(width * 0.9)}L0 ${short(height * 0.9)}Z`,
            { fill: '#fff', opacity: 0.14 },
          ),
        ].join('')
      : [
          box(0, 0, width, height, 1, { fill: '#1c7a45' }),
          repeat(columns * rows, (step) =>
            disc(3.6 + (step % columns) * 2.54, 3.6 + Math.floor(step / columns) * 2.54, 0.78, {
              fill: '#0f3f24',
              stroke: '#d5dade',
              line: 0.42,
            }),
          ),
        ].join(''),
  };
}

export function keypad(look: Look): Drawing {
  // The first word is the number of columns, 4 when it is missing. It should not exceed 4, since a
  // row of the key string has four characters and a fifth column would repeat the next row's first
  // key.
  const columns = Number(look.words[0] ?? 4);
  const keys = '123A456B789C*0#D';
  // The ribbon has one track per column plus one per row, hence columns + 4. It starts at y = 76
  // and is painted first, so the pad, which ends at 78, covers the joint.
  return {
    width: columns * 17 + 4,
    height: 116,
    svg: [
      box(columns * 8 - 8, 76, 18, 40, 0.6, { fill: '#e9ecee' }),
      repeat(columns + 4, (step) =>
        path(`M${short(columns * 8 - 6 + step * 2)} 78V114`, { stroke: '#8f979f', line: 0.7 }),
      ),
      box(0, 0, columns * 17 + 4, 78, 3, { fill: '#2b4f8e' }),
      repeat(columns * 4, (step) => {
        const column = step % columns;
        const row = Math.floor(step / columns);
        // The index multiplies by 4 even when fewer columns are drawn, which skips the letters at
        // the row ends: with three columns, step 11 is row 3, column 2, index 14, the '#'. The
        // fourth column and the last row are red.
        return `${box(3 + column * 17, 4 + row * 18.4, 15, 15, 2, { fill: column === 3 || row === 3 ? '#c8362c' : '#4f7fc9' })}${label(keys[row * 4 + column] ?? '', 10.5 + column * 17, 11.5 + row * 18.4, 7, '#fff')}`;
      }),
    ].join(''),
  };
}

export function panelMeter(look: Look): Drawing {
  // Chooses between two layouts with separate sizes and fixed readings. The small one has two
  // values, the large one three values and a knob.
  const small = look.options.has('small');
  return {
    width: small ? 48 : 79,
    height: small ? 29 : 43,
    svg: small
      ? [
          box(0, 0, 48, 29, 1.6, { fill: '#1b1d20' }),
          box(4, 3, 40, 23, 1, { fill: '#100b0c' }),
          label('12.4', 23, 9.6, 8, '#ff4b3e'),
          label('1.50', 23, 20, 8, '#4aa8ff'),
        ].join('')
      : [
          box(0, 0, 79, 43, 2, { fill: '#1b1d20' }),
          box(5, 5, 46, 33, 1, { fill: '#0d1b2e' }),
          label('12.00', 28, 13, 8, '#3df07a'),
          label('1.500', 28, 25, 6, '#ffd84a'),
          label('18.0 W', 28, 34, 4, '#ff6b5e'),
          disc(65, 26, 8, { fill: '#3d4248' }),
          disc(65, 26, 5, { fill: '#565d65' }),
          box(58, 6, 13, 6, 1, { fill: '#4d545b' }),
        ].join(''),
  };
}

export function driverBox(look: Look): Drawing {
  // The counts are tuned to the fixed height of 72: the seven left slots end at y = 65.4, and the
  // eight screws have centres from 9 to 62.9, inside the green strip from 4 to 68. More of them
  // need a smaller step.
  return {
    width: 96,
    height: 72,
    svg: [
      box(0, 0, 96, 72, 1.6, { fill: '#26292d' }),
      repeat(7, (step) => box(3, 4 + step * 9.4, 12, 5, 0.6, { fill: '#4d545b' })),
      box(20, 8, 50, 56, 1, { fill: '#e9ecee' }),
      label(look.mark, 45, 18, 6, '#24272b', 42),
      repeat(6, (step) => path(`M26 ${28 + step * 5.6}h38`, { stroke: '#aab1b8', line: 0.9 })),
      box(76, 4, 16, 64, 1, { fill: '#2f8f4e' }),
      repeat(8, (step) => disc(84, 9 + step * 7.7, 2.6, { fill: steel, stroke: '#1c5c32', line: 0.4 })),
    ].join(''),
  };
}

export function brick(look: Look): Drawing {
  // White is the switch for body ink, text ink and shape alike, so other colours give the blue
  // block.
  const color = look.color === 'white' ? '#f1efe6' : '#2a62ad';
  const ink = look.color === 'white' ? '#4c4a40' : '#eef3fa';
  const wide = look.color === 'white';
  // In the wide form one wire runs the whole length and the body painted over it hides the middle,
  // leaving a lead at both ends. In the other form the four pins start at y = 19, one unit under
  // the body's lower edge at 20, so no gap shows.
  return wide
    ? {
        width: 74,
        height: 10,
        svg: [
          path('M0.5 5H73.5', { stroke: steel, line: 0.9 }),
          box(13, 0, 48, 10, 0.8, { fill: color, stroke: '#c9c5b4', line: 0.25 }),
          label(look.options.get('label') ?? '', 37, 5, 4, ink, 40),
        ].join(''),
      }
    : {
        width: 34,
        height: 24,
        svg: [
          repeat(4, (step) => box(4 + step * 8.4, 19, 1, 5, 0.1, { fill: steel })),
          box(0, 0, 34, 20, 0.8, { fill: color }),
          box(1, 1, 32, 3, 0.6, { fill: '#fff', opacity: 0.15 }),
          label(look.options.get('label') ?? '', 17, 8, 3, ink, 28),
          label('AC-DC 3W', 17, 14, 2, ink),
        ].join(''),
      };
}

export function discModule(): Drawing {
  // The cable starts at (50, 34), inside the disc of radius 30 around (30, 30), and has to stay
  // first so that the disc covers its end.
  return {
    width: 90,
    height: 62,
    svg: [
      path('M50 34C72 34 64 52 90 54', { stroke: black, line: 3.4 }),
      disc(30, 30, 30, { fill: '#26292d' }),
      disc(30, 30, 27, { fill: '#33373c' }),
      path('M30 10L38 30L30 26L22 30Z', { fill: '#f0b920' }),
      label('GPS', 30, 42, 7, '#e4e7ea'),
    ].join(''),
  };
}

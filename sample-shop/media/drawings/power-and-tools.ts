/*
 * Draws power parts and bench tools as SVG fragments. A function takes a look, or nothing where
 * the artwork is fixed, and returns a width, a height and an svg string joined from the shapes the
 * ink helpers produce. Colour names mostly go through hue, while words, options and mark choose
 * variants, counts and texts. The functions keep no state between calls. SVG paints in document
 * order, so the sequence inside an svg array decides what covers what; cords and leads often come
 * first so that a body painted later hides their ends.
 */
import type { Drawing } from '../drawing.ts';
import { box, disc, label, path, place, repeat, shade, short } from '../ink.ts';
import { colors, type Look } from '../look.ts';

/**
 * Serves as the ink for leads and knobs and also as the last resort in hue, so a new value here
 * recolours parts whose colour name is not in the table.
 */
const black = '#232529';
const steel = '#c6ccd2';

/**
 * The fallback is a name looked up in the same table, not an ink. It stands in for a missing
 * colour only. A battery without a colour gets the table's green, but one with a name the table
 * lacks gets #232529, not green.
 */
function hue(look: Look, fallback: string): string {
  return colors[look.color ?? fallback] ?? black;
}

/**
 * The first word picks the shape by exact, case-sensitive match: '9V' finds its block, while '9v'
 * falls through to the cylinder at the end, as a missing word does.
 */
export function battery(look: Look): Drawing {
  const kind = look.words[0] ?? '18650';
  // Resolved before the shape is known, but used by the 9V block and the cylinder alone. The coin
  // and sla drawings have fixed inks, so a colour in the look does not change them.
  const color = hue(look, 'green');
  if (kind === 'coin')
    return {
      width: 20,
      height: 20,
      svg: [
        disc(10, 10, 10, { fill: '#aab1b8' }),
        disc(10, 10, 9, { fill: '#e2e6e9' }),
        disc(10, 10, 9, { stroke: '#f7f8f9', line: 0.6 }),
        label('CR2032', 10, 8.6, 2.3, '#6d757d'),
        label('3V +', 10, 12.6, 2.2, '#6d757d'),
      ].join(''),
    };
  // The two terminals are painted after the case. They run from y = 0 to 8 and the case starts at
  // 6, so their feet overlap it by 2 units. They sit 12 units in from either side of the 151
  // width.
  if (kind === 'sla')
    return {
      width: 151,
      height: 98,
      svg: [
        box(0, 6, 151, 92, 2, { fill: '#2e3237' }),
        box(0, 6, 151, 14, 2, { fill: '#3d4248' }),
        box(12, 0, 9, 8, 0.5, { fill: '#c8362c' }),
        box(130, 0, 9, 8, 0.5, { fill: steel }),
        box(12, 32, 127, 46, 2, { fill: '#d7dbdf' }),
        label('12V', 75, 46, 15, '#24272b'),
        label('SEALED LEAD-ACID', 75, 67, 6, '#24272b'),
      ].join(''),
    };
  // The contacts come before the case, which starts at y = 3 and hides their lower part. Painted
  // later, they would show as full discs on the front.
  if (kind === '9V')
    return {
      width: 26,
      height: 49,
      svg: [
        disc(8, 2, 3, { fill: steel }),
        disc(18, 2, 2.4, { fill: '#aab1b8' }),
        box(0, 3, 26, 46, 1.4, { fill: color }),
        box(0, 3, 26, 8, 1.4, { fill: shade(color, 0.25) }),
        label('9V', 13, 24, 9, '#fff'),
        label('6F22', 13, 38, 3.6, '#fff'),
      ].join(''),
    };
  return {
    width: 65,
    height: 18,
    svg: [
      box(0, 0, 65, 18, 2, { fill: color }),
      box(0, 0, 3, 18, 1.4, { fill: steel }),
      box(62, 3.5, 3.4, 11, 0.8, { fill: steel }),
      box(0, 2.4, 65, 3.2, 0, { fill: '#fff', opacity: 0.22 }),
      label('LI-ION 3.7V', 31, 7.4, 4, '#fff', 46),
      label('18650', 31, 13.4, 2.8, '#fff'),
    ].join(''),
  };
}

/**
 * Does not consult hue. Exactly 'yellow' gives the yellow pack with the '11.1V 35C' text; other
 * colours, or none, give the grey pack marked '3.7V'.
 */
export function pouch(look: Look): Drawing {
  const yellow = look.color === 'yellow';
  const color = yellow ? '#e8bf2c' : '#d3d8dc';
  // The first path strokes both leads in red and the second repaints the lower one in black, so
  // their order matters. Both start at x = 45, under the 46 wide pack painted after them.
  return {
    width: 62,
    height: 34,
    svg: [
      path('M45 12C54 10 55 4 62 3M45 18C55 18 56 12 62 10', { stroke: '#c8362c', line: 1.8 }),
      path('M45 18C55 18 56 12 62 10', { stroke: black, line: 1.8 }),
      box(0, 0, 46, 34, 1.6, { fill: color, stroke: shade(color, -0.2), line: 0.3 }),
      box(42, 0, 4, 34, 0.6, { fill: '#d58a1d' }),
      label(yellow ? '11.1V 35C' : '3.7V', 21, 12, 6, '#3a4047', 34),
      label('LI-PO', 21, 23, 4, '#3a4047'),
    ].join(''),
  };
}

export function holder(look: Look): Drawing {
  // The first word is the number of bays, expected to be numeric. A missing word means 1 and
  // larger values are capped: '6' gives 4 bays and a height of 80.
  const count = Math.min(4, Number(look.words[0] ?? 1));
  // A bay takes 20 units of height, so the body height and the offsets inside repeat must change
  // together. Bay 1 has its 16 high recess at y = 22 and its centre at y = 30. Odd bays swap the
  // polarity text.
  return {
    width: 90,
    height: count * 20,
    svg: [
      path('M76 5C84 5 84 12 90 12', { stroke: '#c8362c', line: 1.4 }),
      path('M76 12C83 12 84 18 90 18', { stroke: black, line: 1.4 }),
      box(0, 0, 77, count * 20, 1.6, { fill: '#26292d' }),
      repeat(count, (step) =>
        [
          box(4, step * 20 + 2, 69, 16, 1, { fill: '#3a3f45' }),
          path(`M7 ${step * 20 + 10}l3-4v8ZM10 ${step * 20 + 10}l3-4v8Z`, { stroke: steel, line: 0.8 }),
          box(68, step * 20 + 6, 3, 8, 0.5, { fill: steel }),
          label(step % 2 ? '- +' : '+ -', 38, step * 20 + 10, 4, '#6d747b'),
        ].join(''),
      ),
    ].join(''),
  };
}

export function smps(look: Look): Drawing {
  // The defaults apply only when a size is undefined. Most of the layout below follows from these
  // two numbers, so the terminal screws and vent holes adapt to the size.
  const { width = 110, height = 78 } = look;
  // Keeps about 40 units free for the terminal strip and margins and fits holes at a pitch of 6 in
  // the rest. A width of 110 gives floor(70 / 6) = 11 columns, with centres from x = 34 to 94.
  const columns = Math.floor((width - 40) / 6);
  // The vent is a flat run of columns * 8 steps: the remainder gives the column and the quotient
  // the row. At height 78 the rows are 5.46 apart and end at y = 49.14, above the label strip that
  // starts at 59.28. The screw count is floor((78 - 14) / 9) = 7.
  return {
    width,
    height,
    svg: [
      box(0, 0, width, height, 1.6, { fill: '#cfd4d8', stroke: '#8f979f', line: 0.5 }),
      repeat(columns * 8, (step) =>
        disc(
          34 + (step % columns) * 6,
          height * 0.14 + Math.floor(step / columns) * ((height * 0.56) / 8),
          1.4,
          { fill: '#6d747b' },
        ),
      ),
      box(3, 6, 17, height - 12, 1, { fill: black }),
      repeat(Math.floor((height - 14) / 9), (step) =>
        disc(11.5, 12 + step * 9, 2.8, { fill: steel, stroke: '#6d747b', line: 0.5 }),
      ),
      box(30, height * 0.76, width - 36, height * 0.18, 1, { fill: '#fdf6d8' }),
      label(
        look.options.get('label') ?? '',
        30 + (width - 36) / 2,
        height * 0.85,
        height * 0.09,
        '#33373c',
        width - 44,
      ),
    ].join(''),
  };
}

export function adapter(look: Look): Drawing {
  const color = hue(look, 'black');
  // The prongs start at x = -9, left of the origin, and end at 5, so the case from x = 3 covers
  // their last 2 units. The text drops the first 'ADP-' in the mark and turns the other hyphens
  // into spaces: 'ADP-12V-2A' reads '12V 2A'.
  return {
    width: 112,
    height: 76,
    svg: [
      path('M60 40C92 40 86 10 70 8S40 16 78 62L98 66', { stroke: color, line: 2.6 }),
      box(94, 62, 18, 7, 1.4, { fill: color }),
      box(106, 64, 8, 3, 0.4, { fill: steel }),
      repeat(2, (step) => box(-9, 27 + step * 17, 14, 4.6, 2, { fill: steel })),
      box(3, 14, 58, 46, 6, { fill: color, stroke: shade(color, -0.35), line: 0.5 }),
      box(10, 22, 42, 28, 1.4, { fill: '#e4e7ea', opacity: 0.9 }),
      label('ADAPTER', 31, 30, 4, '#3a4047'),
      label(look.mark.replace('ADP-', '').replaceAll('-', ' '), 31, 41, 5, '#3a4047', 36),
    ].join(''),
  };
}

export function labSupply(): Drawing {
  // Pairs a dark 48 by 20 window with its text. The offsets x + 24 and y = 20 are the middle of
  // that window, so resizing it means changing them too.
  const readout = (x: number, text: string, ink: string) =>
    `${box(x, 10, 48, 20, 1.4, { fill: '#120d0e' })}${label(text, x + 24, 20, 12, ink)}`;
  return {
    width: 130,
    height: 150,
    svg: [
      box(0, 0, 130, 150, 4, { fill: '#e4e7e8', stroke: '#9aa2aa', line: 0.6 }),
      readout(12, '12.0', '#ff4b3e'),
      readout(70, '1.50', '#3df07a'),
      repeat(4, (step) => {
        // Four knobs in two columns and two rows: the remainder picks the column and the quotient
        // the row. Step 3 lands at x = 100, y = 90.
        const x = 28 + (step % 2) * 72;
        const y = 56 + Math.floor(step / 2) * 34;
        // The pointer runs from 3 to 9 units above the centre, which keeps it inside the knob's
        // radius of 11. It must follow the disc to stay visible.
        return `${disc(x, y, 11, { fill: black })}${path(`M${x} ${y - 3}v-6`, { stroke: '#fff', line: 1.6 })}`;
      }),
      disc(30, 128, 7, { fill: black }),
      disc(65, 128, 7, { fill: '#2f8f4e' }),
      disc(100, 128, 7, { fill: '#c8362c' }),
    ].join(''),
  };
}

export function solar(look: Look): Drawing {
  const { width = 110, height = 60 } = look;
  // Ten cells share the width left after a 4 unit margin on both sides. At width 110 the pitch is
  // 10.2 and a cell is 9.4 wide, leaving 0.8 as the gap. The four lines are painted afterwards so
  // that they cross the cells, at y = 12, 24, 36 and 48 for a height of 60.
  return {
    width,
    height,
    svg: [
      box(0, 0, width, height, 1.4, { fill: '#e4e7ea', stroke: '#aab1b8', line: 0.4 }),
      repeat(
        10,
        (step) =>
          `${box(4 + step * ((width - 8) / 10), 4, (width - 8) / 10 - 0.8, height - 8, 0.4, { fill: step % 2 ? '#19315f' : '#1d3a70' })}`,
      ),
      repeat(4, (step) =>
        path(`M4 ${short(height * (0.2 + step * 0.2))}h${width - 8}`, { stroke: '#b9c6dd', line: 0.5 }),
      ),
    ].join(''),
  };
}

export function iron(look: Look): Drawing {
  const color = hue(look, 'blue');
  // The tip ends at x = 22 and the shaft painted over it starts at 20, which closes the joint. The
  // six ribs run from x = 92 to 122 and must stay within the darker grip between 88 and 128.
  return {
    width: 200,
    height: 46,
    svg: [
      path('M2 23L22 20.5V25.5Z', { fill: '#c4703c' }),
      box(20, 19, 50, 8, 1.5, { fill: steel, stroke: '#8f979f', line: 0.4 }),
      path('M66 14L80 11H170C176 11 180 15 180 23S176 35 170 35H80L66 32Z', { fill: color }),
      path('M88 11H128V35H88Z', { fill: shade(color, -0.35) }),
      repeat(6, (step) => path(`M${92 + step * 6} 13v20`, { stroke: shade(color, -0.1), line: 1.2 })),
      disc(150, 23, 5, { fill: '#f4f5f4' }),
      path('M150 23l3.4-2.6', { stroke: '#c8362c', line: 1.2 }),
      path('M179 23C192 23 188 40 200 44', { stroke: black, line: 4 }),
    ].join(''),
  };
}

export function station(): Drawing {
  // The cord goes first because both ends lie under later shapes: one inside the case, the other
  // inside the blue holder. The nib reaches y = -8, above the origin. Of the three buttons only
  // step 0 is falsy, so the first one is red.
  return {
    width: 150,
    height: 104,
    svg: [
      path('M118 78C142 82 146 52 140 34', { stroke: black, line: 5 }),
      box(132, 4, 15, 34, 4, { fill: '#2b62b8' }),
      box(136, -8, 7, 14, 1, { fill: steel }),
      box(0, 20, 122, 84, 4, { fill: '#2e3237' }),
      box(10, 30, 60, 26, 2, { fill: '#120d0e' }),
      label('350', 40, 43, 16, '#ff4b3e'),
      disc(96, 44, 12, { fill: '#4d545b' }),
      path('M96 44V35', { stroke: '#fff', line: 2 }),
      repeat(3, (step) => box(12 + step * 20, 68, 14, 10, 1.6, { fill: step ? '#4d545b' : '#c8362c' })),
      disc(96, 82, 8, { fill: '#17191c' }),
    ].join(''),
  };
}

export function stand(look: Look): Drawing {
  // Only the presence of the option counts, not its value. Both variants share the base and the
  // 100 by 90 size.
  const lens = look.options.has('lens');
  // Without the lens, nine ellipses climb from (30, 60) to (70, 20) as a coil. Their centre is
  // repeated in the rotate call because SVG otherwise turns a shape about the origin, which would
  // scatter the coil.
  return {
    width: 100,
    height: 90,
    svg: [
      box(6, 70, 88, 18, 4, { fill: '#33373c' }),
      lens
        ? [
            path('M50 72V34M20 34H80', { stroke: steel, line: 3 }),
            disc(50, 18, 17, { fill: '#d9e8f2', stroke: black, line: 3 }),
            disc(44, 12, 4, { fill: '#fff', opacity: 0.8 }),
            path('M20 34L10 48M80 34L90 48', { stroke: '#c8362c', line: 4 }),
          ].join('')
        : [
            repeat(
              9,
              (step) =>
                `<ellipse cx="${30 + step * 5}" cy="${60 - step * 5}" rx="9" ry="4" transform="rotate(-45 ${30 + step * 5} ${60 - step * 5})" fill="none" stroke="#aab1b8" stroke-width="2"/>`,
            ),
            box(62, 72, 24, 12, 2, { fill: '#ecc72b' }),
          ].join(''),
    ].join(''),
  };
}

export function solderReel(): Drawing {
  // The seven winding rings have radii from 12 to 22.8, between the hub of 11 and the wound face
  // of 24. Adding a ring would take the last one to 24.6, past that face.
  return {
    width: 60,
    height: 62,
    svg: [
      disc(30, 30, 30, { fill: '#2b62b8' }),
      disc(30, 30, 24, { fill: '#cdd3d8' }),
      repeat(7, (step) => disc(30, 30, 12 + step * 1.8, { stroke: '#9aa2aa', line: 0.6 })),
      disc(30, 30, 11, { fill: '#f4f5f4' }),
      disc(30, 30, 5, { fill: '#33373c' }),
      label('SN60', 30, 23, 3, '#3a4047'),
      path('M52 42C60 50 54 58 58 62', { stroke: '#aab1b8', line: 1.4 }),
    ].join(''),
  };
}

export function jar(look: Look): Drawing {
  const color = hue(look, 'yellow');
  // The lid is painted over the body and hides its top 2 units. The mark is centred on the colour
  // band, which spans y = 24 to 50 and so has its middle at 37.
  return {
    width: 56,
    height: 62,
    svg: [
      box(3, 12, 50, 50, 5, { fill: '#f4f5f2', stroke: '#c6cbc8', line: 0.5 }),
      box(0, 0, 56, 14, 3, { fill: '#33373c' }),
      repeat(12, (step) => path(`M${3 + step * 4.5} 2v10`, { stroke: '#555c63', line: 0.7 })),
      box(3, 24, 50, 26, 0, { fill: color }),
      label(look.mark, 28, 37, 7, '#24272b', 44),
    ].join(''),
  };
}

export function tape(look: Look): Drawing {
  const color = hue(look, 'amber');
  // The hole is a near-white disc, not a cut-out, so a background behind the drawing does not show
  // through it. Rings from radius 19 to 28.5 stay between the core and the outer edge of 30.
  return {
    width: 62,
    height: 60,
    svg: [
      disc(30, 30, 30, { fill: color, opacity: 0.95 }),
      repeat(6, (step) => disc(30, 30, 19 + step * 1.9, { stroke: shade(color, -0.18), line: 0.5 })),
      disc(30, 30, 16, { fill: '#c9a878' }),
      disc(30, 30, 13.5, { fill: '#fbfbfa' }),
      path('M56 16L62 8', { stroke: color, line: 4 }),
    ].join(''),
  };
}

export function sucker(look: Look): Drawing {
  const color = hue(look, 'blue');
  // The parts are laid out from left to right with overlaps, and the later part covers the seam.
  // The collar, for example, ends at x = 36 while the barrel painted over it starts at 34.
  return {
    width: 190,
    height: 26,
    svg: [
      path('M0 13L18 10V16Z', { fill: '#e9ebe8' }),
      box(16, 5, 20, 16, 3, { fill: '#e9ebe8', stroke: '#b9bfb9', line: 0.5 }),
      box(34, 2, 104, 22, 3, { fill: color }),
      box(36, 5, 100, 4, 2, { fill: '#fff', opacity: 0.25 }),
      disc(110, 13, 4, { fill: '#f4f5f4' }),
      box(138, 10, 38, 6, 1, { fill: steel }),
      box(174, 5, 14, 16, 3, { fill: black }),
    ].join(''),
  };
}

export function multimeter(look: Look): Drawing {
  const color = hue(look, 'yellow');
  // Changes the screen and its text only; the body keeps its 90 by 180 size. The text's y follows
  // the screen height: 15 + 26 / 2 = 28, or 15 + 32 / 2 = 31.
  const small = look.options.has('small');
  // Twenty dial marks turn by 18 degrees a step, which closes the circle. Steps 0, 5, 10 and 15
  // take the body colour, one per quarter turn. The marks begin at radius 34, outside the dial's
  // 31. The sockets sit 18 apart, and their order in the ink array is their order on the meter.
  return {
    width: 90,
    height: 180,
    svg: [
      box(0, 0, 90, 180, 12, { fill: color }),
      box(7, 7, 76, 166, 8, { fill: '#2b2e33' }),
      box(14, 15, 62, small ? 26 : 32, 3, { fill: '#b9c5a8' }),
      label(small ? '12.4' : '1.234', 45, small ? 28 : 31, small ? 16 : 18, '#24301c', 54),
      disc(45, 94, 31, { fill: '#3c4147' }),
      repeat(20, (step) =>
        place(path('M0 -34v-4', { stroke: step % 5 ? '#e4e7ea' : color, line: 1.6 }), 45, 94, 1, step * 18),
      ),
      disc(45, 94, 20, { fill: '#1b1d20' }),
      path('M45 94V76', { stroke: '#f4f5f4', line: 3 }),
      ['#c8362c', '#c8362c', black, '#c8362c']
        .map(
          (ink, step) =>
            `${disc(18 + step * 18, 155, 7, { fill: ink, stroke: '#7b838a', line: 1 })}${disc(18 + step * 18, 155, 3, { fill: '#0d0e10' })}`,
        )
        .join(''),
    ].join(''),
  };
}

export function clampMeter(look: Look): Drawing {
  const color = hue(look, 'orange');
  // The jaw is a stroked ring: a line of 12 on radius 30 covers radii 24 to 36, so its top touches
  // y = 0. The ring reaches down to y = 72, and the body from y = 66 must come later to hide that
  // part.
  return {
    width: 84,
    height: 206,
    svg: [
      disc(42, 36, 30, { stroke: color, line: 12 }),
      path('M42 0v9', { stroke: '#2b2e33', line: 2.5 }),
      box(8, 66, 68, 140, 9, { fill: '#2b2e33' }),
      box(8, 66, 68, 18, 6, { fill: color }),
      disc(42, 116, 21, { fill: '#1b1d20' }),
      path('M42 116V98', { stroke: '#f4f5f4', line: 3 }),
      box(18, 148, 48, 26, 2, { fill: '#b9c5a8' }),
      label('230', 42, 161, 15, '#24301c'),
      disc(28, 190, 6, { fill: black, stroke: '#7b838a', line: 1 }),
      disc(56, 190, 6, { fill: '#c8362c', stroke: '#7b838a', line: 1 }),
    ].join(''),
  };
}

export function tester(): Drawing {
  // The 14 contacts form two rows of seven, the last at (33, 51.4), inside the blue socket. The
  // lever's ring repeats the value of steel as a literal, so changing the constant leaves it as it
  // is.
  return {
    width: 72,
    height: 62,
    svg: [
      box(0, 0, 72, 62, 2, { fill: '#1c7a45' }),
      box(6, 5, 60, 30, 1.4, { fill: '#a9c83a' }),
      label('BJT-NPN', 36, 13, 5, '#22320c'),
      label('B=240', 36, 24, 6, '#22320c'),
      box(6, 42, 30, 13, 1, { fill: '#2b5f9e' }),
      repeat(14, (step) => disc(9 + (step % 7) * 4, 45.4 + Math.floor(step / 7) * 6, 1, { fill: '#0d2037' })),
      disc(54, 48.5, 7, { fill: '#c6ccd2' }),
      disc(54, 48.5, 4.6, { fill: '#c8362c' }),
    ].join(''),
  };
}

export function scope(look: Look): Drawing {
  const small = look.options.has('small');
  const width = small ? 117 : 310;
  const height = small ? 76 : 150;
  // Held as fractions of the size so that both variants share one layout. The large one gets a
  // screen at (15.5, 15) of 179.8 by 114. The wave and the grid both read this object and
  // therefore stay aligned.
  const screen = { x: width * 0.05, y: height * 0.1, width: width * 0.58, height: height * 0.76 };
  // Builds path data: step 0 moves to the start and the other 60 draw segments, so the last point
  // falls exactly on the right edge. SVG's y grows downwards, hence the minus before the sine. The
  // factor 0.28 keeps the trace between 22% and 78% of the screen height.
  const wave = repeat(
    61,
    (step) =>
      `${step ? 'L' : 'M'}${short(screen.x + (screen.width * step) / 60)} ${short(screen.y + screen.height * (0.5 - Math.sin(step / 4.2) * 0.28))}`,
  );
  // The trace is painted after the grid so that it stays on top. Nine and seven inner lines split
  // the screen into 10 by 8 divisions. The 12 buttons take their ink by column, so the third
  // column is green and the fourth red. The small variant leaves out the two connectors at the
  // bottom.
  return {
    width,
    height,
    svg: [
      box(0, 0, width, height, height * 0.05, {
        fill: small ? '#33373c' : '#dfe3e6',
        stroke: '#9aa2aa',
        line: 0.6,
      }),
      box(screen.x, screen.y, screen.width, screen.height, 1, { fill: '#0a1420' }),
      repeat(9, (step) =>
        path(
          `M${short(screen.x + (screen.width * (step + 1)) / 10)} ${short(screen.y)}v${short(screen.height)}`,
          { stroke: '#2a3d50', line: 0.3 },
        ),
      ),
      repeat(7, (step) =>
        path(
          `M${short(screen.x)} ${short(screen.y + (screen.height * (step + 1)) / 8)}h${short(screen.width)}`,
          { stroke: '#2a3d50', line: 0.3 },
        ),
      ),
      path(wave, { stroke: '#ffd84a', line: height * 0.014 }),
      repeat(12, (step) =>
        box(
          width * (0.68 + (step % 4) * 0.075),
          height * (0.13 + Math.floor(step / 4) * 0.14),
          width * 0.05,
          height * 0.07,
          1,
          { fill: ['#5b636b', '#5b636b', '#2f8f4e', '#c8362c'][step % 4] ?? black },
        ),
      ),
      repeat(3, (step) => disc(width * (0.71 + step * 0.1), height * 0.68, height * 0.07, { fill: black })),
      small
        ? ''
        : repeat(2, (step) =>
            disc(width * (0.7 + step * 0.1), height * 0.88, height * 0.055, { fill: '#d9b25f' }),
          ),
    ].join(''),
  };
}

export function cutter(look: Look): Drawing {
  const color = hue(look, 'red');
  // Handles and blades are mirrored about x = 37, so a point at x on one side has its partner at
  // 74 - x; edit both together. The pivot discs come last to cover the place where the four pieces
  // meet.
  return {
    width: 74,
    height: 140,
    svg: [
      path('M30 44C12 70 4 104 10 138C16 142 22 140 23 134C20 104 26 78 38 56Z', { fill: color }),
      path('M44 44C62 70 70 104 64 138C58 142 52 140 51 134C54 104 48 78 36 56Z', {
        fill: shade(color, -0.14),
      }),
      path('M25 4L36 0V40L30 46L24 38Z', { fill: '#9aa2aa' }),
      path('M49 4L38 0V40L44 46L50 38Z', { fill: '#b4bac0' }),
      disc(37, 46, 8, { fill: '#8f979f', stroke: '#6d747b', line: 0.8 }),
      disc(37, 46, 2.6, { fill: '#dfe3e6' }),
    ].join(''),
  };
}

export function tweezers(): Drawing {
  // The two arms mirror each other about x = 11, and the grip lines follow suit: 3.4 on the left
  // answers 18.6 on the right. The cap is painted after the arms to cover their upper ends.
  return {
    width: 22,
    height: 122,
    svg: [
      path('M9 0C2 26 1 70 3 96L10.4 121L10 40Z', { fill: '#2b2e33' }),
      path('M13 0C20 26 21 70 19 96L11.6 121L12 40Z', { fill: '#3d4248' }),
      box(8, 0, 6, 16, 2, { fill: '#2b2e33' }),
      repeat(8, (step) =>
        path(`M3.4 ${62 + step * 3}h5M13.6 ${62 + step * 3}h5`, { stroke: '#6d747b', line: 0.7 }),
      ),
      label('ESD', 11, 24, 2.4, '#e4e7ea'),
    ].join(''),
  };
}

export function driverSet(): Drawing {
  // Thirty bits in two rows of 15; step 29 stands at x = 131.6, y = 38. The narrow tip is shifted
  // by 1.2, half the difference between the widths 4.4 and 2, which centres it on the bit.
  return {
    width: 150,
    height: 90,
    svg: [
      box(0, 0, 150, 90, 5, { fill: '#2b2e33' }),
      box(6, 6, 138, 78, 3, { fill: '#c8362c' }),
      repeat(
        30,
        (step) =>
          `${box(14 + (step % 15) * 8.4, 14 + Math.floor(step / 15) * 24, 4.4, 17, 1, { fill: steel })}${box(15.2 + (step % 15) * 8.4, 12 + Math.floor(step / 15) * 24, 2, 6, 0.4, { fill: '#8f979f' })}`,
      ),
      box(20, 64, 110, 12, 5, { fill: '#33373c' }),
      box(96, 66, 30, 8, 3, { fill: '#ecc72b' }),
    ].join(''),
  };
}

export function caliper(): Drawing {
  // A scale mark is long at multiples of five. The 44 marks run from x = 14 to 220.4, and the jaws
  // and the slider are painted later, so they hide the marks beneath them.
  return {
    width: 230,
    height: 78,
    svg: [
      box(0, 18, 230, 16, 1, { fill: '#3d4248' }),
      repeat(44, (step) =>
        path(`M${14 + step * 4.8} 18v${step % 5 ? 4 : 8}`, { stroke: '#dfe3e6', line: 0.6 }),
      ),
      path('M0 0L8 0V34L16 74L4 78L0 60Z', { fill: '#4d545b' }),
      path('M62 18H46V0H38V34L30 78L44 74L54 40Z', { fill: '#5b636b' }),
      box(44, 10, 74, 34, 3, { fill: '#2b2e33' }),
      box(52, 15, 50, 16, 1.4, { fill: '#c3cdb4' }),
      label('25.40', 77, 23, 9, '#24301c'),
    ].join(''),
  };
}

/*
 * Draws connectors, wires and switches as Drawings, an SVG string together with its width and
 * height. Parts with a variable number of poles read the count from the first word of the Look,
 * multiply it by a pitch to get the width, and build one group of shapes per position from its
 * index. Later shapes cover earlier ones, so wires and pins go in ahead of the housings that hide
 * their ends. The functions share only constant colours and can be called in any order.
 */
import type { Drawing } from '../drawing.ts';
import { box, disc, label, path, place, repeat, shade, short } from '../ink.ts';
import { colors, type Look } from '../look.ts';

const pin = '#d9b25f';
const black = '#232529';
const steel = '#c6ccd2';

function hue(look: Look, fallback: string): string {
  return colors[look.color ?? fallback] ?? black;
}

export function header(look: Look): Drawing {
  // The count is capped at 40 and defaults to 10, so a given first word must be numeric.
  const count = Math.min(40, Number(look.words[0] ?? 10));
  const rows = look.options.has('double') ? 2 : 1;
  const female = look.options.has('female');
  const pitch = look.options.has('thin') ? 1.6 : 2.54;
  const width = count * pitch;
  const deep = female ? 8.5 : 2.5;
  const legs = look.options.has('long') ? 10 : 3;
  // Free pin length over the body: a male strip shows 6 units, while a female one starts with its
  // body at the top edge.
  const above = female ? 0 : 6;
  // Ten male pins at the normal pitch give 25.4 by 6 + 2.5 + 3 = 11.5. A second row adds one unit
  // of height, matching the offset of the pins behind.
  return {
    width,
    height: above + deep + legs + (rows - 1),
    svg: repeat(count, (step) => {
      const x = step * pitch;
      const stick = box(x + pitch / 2 - 0.32, 0, 0.64, above + deep + legs, 0.15, { fill: pin });
      const second =
        rows === 2
          ? box(x + pitch / 2 + 0.35, 1, 0.5, above + deep + legs, 0.15, { fill: shade(pin, -0.25) })
          : '';
      const angle = look.options.has('angle')
        ? box(x + pitch / 2 - 0.32, above + deep + legs - 0.6, 0.64, 0.6, 0, { fill: shade(pin, -0.3) })
        : '';
      const body = box(x + 0.06, above, pitch - 0.12, deep + (rows - 1), 0.35, { fill: black });
      const hole = female ? box(x + pitch / 2 - 0.45, above + 0.6, 0.9, 0.9, 0.1, { fill: '#4d5258' }) : '';
      // The back row comes first and the body after the pins, so one full-length stick per pole
      // appears as a tip above and a leg below. The hole has to follow the body to be seen.
      return second + stick + angle + body + hole;
    }),
  };
}

export function terminal(look: Look): Drawing {
  const poles = Math.min(12, Number(look.words[0] ?? 3));
  const color = hue(look, 'green');
  const width = poles * 5.08;
  return {
    width,
    height: 14,
    svg: [
      repeat(poles, (step) => box(step * 5.08 + 2.1, 11, 0.9, 3, 0.1, { fill: steel })),
      box(0, 0, width, 11.5, 0.5, { fill: color, stroke: shade(color, -0.3), line: 0.2 }),
      repeat(poles, (step) => {
        // Centre of the pole, half a pitch in: 2.54, 7.62, 12.7 for the default three. Screw and
        // wire opening are both placed around it.
        const x = step * 5.08 + 2.54;
        return [
          disc(x, 3.4, 1.9, { fill: '#d9dee2', stroke: shade(color, -0.45), line: 0.35 }),
          path(`M${short(x - 1.2)} 3.4h2.4M${short(x)} 2.2v2.4`, { stroke: '#7b838a', line: 0.45 }),
          box(x - 1.6, 7, 3.2, 3, 0.2, { fill: shade(color, -0.55) }),
          box(x - 1.1, 7.5, 2.2, 2, 0.1, { fill: '#9aa2aa' }),
        ].join('');
      }),
    ].join(''),
  };
}

/**
 * Starts with brown and ends with black, unlike a list indexed by digit. Users take the position
 * modulo 10, so the length must stay ten.
 */
const ribbon = [
  '#7a4522',
  '#c8362c',
  '#e07b1f',
  '#ecc72b',
  '#2f8f4e',
  '#2b62b8',
  '#7d4bb0',
  '#8d9399',
  '#f2f2ee',
  '#232529',
];

export function jst(look: Look): Drawing {
  const count = Math.min(12, Number(look.words[0] ?? 4));
  const wired = look.options.has('wired');
  const male = look.options.has('male');
  const width = count * 2.5 + 2.4;
  const body = [
    box(0, 0, width, 8, 0.4, { fill: '#f4f3ec', stroke: '#c6c4b6', line: 0.2 }),
    box(0.9, male ? 1 : 4.6, width - 1.8, male ? 6 : 2.6, 0.2, { fill: male ? '#dedccf' : '#e6e4d8' }),
    repeat(count, (step) =>
      box(2.1 + step * 2.5, male ? 2.6 : 1.1, 0.7, male ? 3 : 2.6, 0.1, {
        fill: male ? '#b9bfc5' : '#8f8d80',
      }),
    ),
  ].join('');
  const legs = male ? repeat(count, (step) => box(2.15 + step * 2.5, 8, 0.6, 4, 0.1, { fill: steel })) : '';
  const cords = wired
    ? repeat(count, (step) => {
        const from = 2.45 + step * 2.5;
        // Fans the cords out around the middle, since 3.6 is wider than the contact pitch of 2.5.
        // With four contacts the width is 12.4, so the cords start at 2.45 to 9.95 and end at 0.8
        // to 11.6.
        const to = width / 2 + (step - (count - 1) / 2) * 3.6;
        // The first cord takes the black entry at index 9 and the second goes on with red at index
        // 1, so brown appears only from the eleventh cord.
        const color = ribbon[(step === 0 ? 9 : step) % 10] ?? black;
        return path(`M${short(from)} 7.5C${short(from)} 20 ${short(to)} 18 ${short(to)} 34`, {
          stroke: color,
          line: 1.3,
        });
      })
    : '';
  // The cords start at y 7.5 and the body ends at 8, so painting the body last hides the joint.
  return { width, height: wired ? 34 : 12, svg: cords + legs + body };
}

/** A row of coloured jumper wires with their black shells. */
export function dupont(look: Look): Drawing {
  // Not capped here; beyond ten wires the colours repeat.
  const count = Number(look.words[0] ?? 10);
  const width = count * 4;
  return {
    width,
    height: 62,
    svg: repeat(count, (step) => {
      const x = step * 4 + 2;
      // A sine of the index makes the wires look uneven while the same look still yields the same
      // picture. The two control points swing to opposite sides, so both ends stay at x.
      const sway = Math.sin(step * 1.7) * 2.2;
      // The shells cover y 5 to 18 and 44 to 57, over the wire's ends at 14 and 48. They must be
      // painted after the wire and the pin.
      const shell = (y: number) => box(x - 1.25, y, 2.5, 13, 0.3, { fill: black });
      return [
        path(`M${short(x)} 14C${short(x + sway)} 26 ${short(x - sway)} 36 ${short(x)} 48`, {
          stroke: ribbon[step % 10] ?? black,
          line: 1.5,
        }),
        box(x - 0.32, 0, 0.64, 6, 0.1, { fill: pin }),
        shell(5),
        shell(44),
        box(x - 0.5, 54.5, 1, 1, 0.1, { fill: '#5b6066' }),
      ].join('');
    }),
  };
}

/** A wound coil of wire. */
export function wire(look: Look): Drawing {
  const color = hue(look, 'red');
  // The radii shrink by at most 1.7 per turn while the line is 2.3 thick, so turns overlap without
  // gaps, and the alternating shades keep them apart.
  const rings = repeat(9, (step) => {
    const tilt = Math.sin(step * 2.1) * 1.6;
    return `<ellipse cx="${short(40 + tilt)}" cy="${short(40 - tilt)}" rx="${short(37 - step * 1.7)}" ry="${short(36 - step * 1.6)}" fill="none" stroke="${step % 2 ? shade(color, -0.16) : shade(color, 0.08)}" stroke-width="2.3"/>`;
  });
  return {
    width: 84,
    height: 82,
    svg: [
      rings,
      box(36, 1, 8, 17, 1.5, { fill: '#f4f5f4', stroke: '#c6cbc8', line: 0.3 }),
      path('M70 62C80 66 82 74 79 80', { stroke: color, line: 2.3 }),
      path('M79 80l-0.8 2', { stroke: '#c9793f', line: 1.2 }),
    ].join(''),
  };
}

export function tube(look: Look): Drawing {
  const color = hue(look, 'black');
  return {
    width: 70,
    height: 46,
    svg: repeat(5, (step) => {
      // Pieces are 7.6 high and 9 apart, which leaves 1.4 between them. Odd ones shift right by 3,
      // and the dark opening moves with them.
      const y = step * 9;
      return [
        box(step % 2 ? 3 : 0, y, 66, 7.6, 2, { fill: color, stroke: shade(color, -0.25), line: 0.2 }),
        box(step % 2 ? 5 : 2, y + 1, 60, 1.6, 0.8, { fill: '#fff', opacity: 0.2 }),
        `<ellipse cx="${step % 2 ? 68 : 65}" cy="${short(y + 3.8)}" rx="1.8" ry="3.4" fill="${shade(color, -0.45)}"/>`,
      ].join('');
    }),
  };
}

export function cable(look: Look): Drawing {
  const color = hue(look, 'black');
  // Drawn around x 0 with negative coordinates so that it can be placed twice, tilted to either
  // side.
  const plug = `${box(-4, 0, 8, 13, 1.2, { fill: color, stroke: shade(color, -0.3), line: 0.3 })}${box(-3, -9, 6, 9.5, 0.4, { fill: steel, stroke: '#8f979f', line: 0.2 })}`;
  // The middle loop is shaded the other way for one pale tone. That test compares the exact
  // string, so it stops matching if the palette spells the colour differently.
  return {
    width: 90,
    height: 90,
    svg: [
      repeat(3, (step) =>
        disc(45, 50, 34 - step * 4.4, {
          stroke: step % 2 ? shade(color, color === '#f1f2f0' ? -0.12 : 0.12) : color,
          line: 3.6,
        }),
      ),
      place(plug, 22, 12, 1, -24),
      place(plug, 68, 12, 0.82, 24),
      path('M25 25C28 30 24 33 20 36M64 24C62 29 66 32 70 35', { stroke: color, line: 3.6 }),
    ].join(''),
  };
}

export function plug(look: Look): Drawing {
  // Only green selects the form with the screw block; other colours all give the same black plug.
  const green = look.color === 'green';
  return {
    width: green ? 38 : 30,
    height: 14,
    svg: [
      green
        ? `${box(0, 0, 14, 14, 0.6, { fill: '#2f8f4e' })}${repeat(2, (step) => disc(7, 3.8 + step * 6.2, 2, { fill: '#d9dee2', stroke: '#1c5c32', line: 0.3 }))}`
        : box(0, 3, 11, 8, 2, { fill: black }),
      box(green ? 14 : 10, 1.6, 12, 10.8, 1, { fill: black }),
      box(green ? 26 : 21, 4.2, 11, 5.6, 0.6, { fill: steel, stroke: '#8f979f', line: 0.2 }),
      box(green ? 34 : 28.4, 4.2, 1.2, 5.6, 0, { fill: black }),
    ].join(''),
  };
}

export function xt60(): Drawing {
  const half = (x: number, female: boolean) =>
    [
      path(`M${x} 3L${x + 3} 0H${x + 16}V16H${x + 3}L${x} 13Z`, {
        fill: '#ecc02a',
        stroke: '#b08c16',
        line: 0.3,
      }),
      repeat(2, (step) =>
        disc(x + 8.5, 4.6 + step * 6.8, 2.3, {
          fill: female ? '#8a6a22' : pin,
          stroke: '#8a6a22',
          line: 0.3,
        }),
      ),
    ].join('');
  // Each half is 16 wide, so an offset of 22 leaves a gap of 6 and ends at 38. The flag changes
  // only the contact colour.
  return { width: 38, height: 16, svg: half(0, true) + half(22, false) };
}

export function rj45(): Drawing {
  // Eight contacts 1.17 apart run from x 1.5 to 10.39, inside the width of 12. The latch comes
  // last and covers the lower part of the wires.
  return {
    width: 12,
    height: 21,
    svg: [
      box(0, 0, 12, 21, 0.6, { fill: '#e3ebef', stroke: '#a9b6bd', line: 0.3 }),
      repeat(
        8,
        (step) =>
          `${box(1.5 + step * 1.17, 0.8, 0.7, 5.5, 0, { fill: pin })}${box(1.6 + step * 1.17, 7, 0.5, 10, 0, { fill: '#fff', opacity: 0.7 })}`,
      ),
      box(3, 12, 6, 8, 0.6, { fill: '#cfdae0', stroke: '#a9b6bd', line: 0.2 }),
    ].join(''),
  };
}

export function roundPlug(): Drawing {
  return {
    width: 48,
    height: 20,
    svg: [
      box(0, 4, 10, 12, 1.5, { fill: black }),
      box(9, 0, 18, 20, 1.5, { fill: steel, stroke: '#8f979f', line: 0.3 }),
      repeat(7, (step) => path(`M${short(11 + step * 2.3)} 1v18`, { stroke: '#9aa2aa', line: 0.5 })),
      box(27, 2, 12, 16, 1, { fill: '#d9dee2', stroke: '#8f979f', line: 0.3 }),
      repeat(4, (step) => box(38, 4 + step * 3.3, 8, 1.5, 0.7, { fill: pin })),
    ].join(''),
  };
}

export function relay(look: Look): Drawing {
  // Clear is handled here instead of in the palette, and the same test switches to dark ink and
  // reveals the coil.
  const color = look.color === 'clear' ? '#cfdbe2' : hue(look, 'blue');
  const ink = look.color === 'clear' ? '#3d4a55' : '#f3f6f9';
  // The first label is the mark up to its first hyphen, so AB-5 prints AB, and a mark without one
  // is printed whole. The rating is fixed text.
  return {
    width: 19,
    height: 26,
    svg: [
      repeat(4, (step) => box(2.4 + step * 4.2, 18, 0.9, 7.5, 0.1, { fill: steel })),
      box(0, 0, 19, 19, 0.9, { fill: color, stroke: shade(color, -0.25), line: 0.25 }),
      box(1, 0.9, 17, 3, 0.6, { fill: '#fff', opacity: 0.16 }),
      look.color === 'clear' ? box(4, 6.5, 11, 10, 0.5, { fill: '#c9793f', opacity: 0.45 }) : '',
      label(look.mark.split('-')[0] ?? '', 9.5, 6.6, 2, ink, 15),
      label(look.options.get('label') ?? '', 9.5, 10.6, 2.2, ink, 15),
      label('10A 250VAC', 9.5, 14.4, 1.3, ink, 15),
    ].join(''),
  };
}

export function rocker(look: Look): Drawing {
  const color = hue(look, 'red');
  return {
    width: 21,
    height: 15,
    svg: [
      box(0, 0, 21, 15, 1.4, { fill: black }),
      box(1.8, 1.8, 17.4, 11.4, 0.8, { fill: color }),
      box(1.8, 1.8, 8.7, 11.4, 0.8, { fill: shade(color, -0.22) }),
      path('M6 5.4v4.2', { stroke: '#fff', line: 0.8 }),
      disc(15, 7.5, 2, { stroke: '#fff', line: 0.8 }),
    ].join(''),
  };
}

export function pushButton(look: Look): Drawing {
  const color = hue(look, 'red');
  // On plastic the colour fills the cap; on metal it appears only as a ring of radius 5.2.
  const plastic = look.options.has('plastic');
  return {
    width: 24,
    height: 24,
    svg: [
      disc(12, 12, 12, { fill: plastic ? black : steel, stroke: plastic ? '#000' : '#8f979f', line: 0.3 }),
      disc(12, 12, plastic ? 8.6 : 9, { fill: plastic ? color : '#e3e7ea' }),
      plastic
        ? disc(9.6, 9, 2.4, { fill: '#fff', opacity: 0.3 })
        : disc(12, 12, 5.2, { stroke: color, line: 1.8 }),
    ].join(''),
  };
}

export function tact(look: Look): Drawing {
  const size = look.options.has('wide') ? 12 : 6;
  // The 3 extra units give the legs 1.5 on either side, and the body covers their inner ends. In
  // the corner dots, odd steps go right and the first two go to the top, so 0 to 3 fill all four
  // corners.
  return {
    width: size + 3,
    height: size,
    svg: [
      repeat(
        2,
        (step) =>
          `${box(0, size * (0.15 + step * 0.58), size * 0.3, size * 0.12, 0, { fill: steel })}${box(size + 3 - size * 0.3, size * (0.15 + step * 0.58), size * 0.3, size * 0.12, 0, { fill: steel })}`,
      ),
      box(1.5, 0, size, size, size * 0.06, { fill: '#d3d8dc', stroke: '#9aa2aa', line: size * 0.02 }),
      disc(size / 2 + 1.5, size / 2, size * 0.3, { fill: black }),
      repeat(4, (step) =>
        disc(1.5 + size * (step % 2 ? 0.87 : 0.13), size * (step < 2 ? 0.13 : 0.87), size * 0.05, {
          fill: black,
        }),
      ),
    ].join(''),
  };
}

/** Test leads with clips at their ends. */
export function leads(): Drawing {
  // Everything hangs on y, with the right clip 4 lower than the left. The calls are 16 apart, and
  // the lowest, at 56, reaches 64 of the 66 units.
  const lead = (y: number, color: string) =>
    [
      path(`M14 ${y}C34 ${y + 22} 62 ${y - 14} 84 ${y + 4}`, { stroke: color, line: 2.2 }),
      path(`M0 ${y}L15 ${y - 3.4}V${y + 3.4}Z`, { fill: color }),
      path(`M83 ${y + 1}L98 ${y + 4}L83 ${y + 8}Z`, { fill: color }),
      box(-3, y - 0.5, 5, 1, 0.3, { fill: steel }),
    ].join('');
  return {
    width: 98,
    height: 66,
    svg: lead(8, '#c8362c') + lead(24, black) + lead(40, '#2f8f4e') + lead(56, '#ecc72b'),
  };
}

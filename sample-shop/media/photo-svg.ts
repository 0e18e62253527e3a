import type { Drawing } from './drawing.ts';
import { draw } from './drawings/all.ts';
import { box, label, path, place, repeat, short } from './ink.ts';

export const size = 1200;

/** A picture in two layers: the shop lays the soft shadow of the thing between them. */
export interface Layers {
  readonly background: string;
  readonly thing: string;
  readonly shadow: boolean;
}

/** The three photos that the shop takes of everything: from above, on the measuring grid, and from close by. */
export function photoLayers(look: string, mark: string, slot: 1 | 2 | 3): Layers {
  const drawing = draw(look, mark);
  if (slot === 2) return onGrid(drawing);
  return {
    background: white,
    // Cards and pages cut the square photo to their own shape: the thing keeps clear of every edge.
    thing: slot === 3 ? stand(drawing, 1.24, 14) : stand(drawing, 0.72, 0),
    shadow: true,
  };
}

/** A category's picture: the thing alone, nothing behind it. */
export function categoryLayers(look: string): Layers {
  return { background: '', thing: stand(draw(look), 0.86, 0), shadow: true };
}

/** A banner: several things side by side on a coloured ground. Only its middle band is ever seen. */
export function bannerLayers(looks: readonly string[], [from, to]: readonly [string, string]): Layers {
  const background = `<linearGradient id="b" x1="0" y1="0" x2="1" y2="1"><stop offset="0" stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient><rect width="${size}" height="${size}" fill="url(#b)"/>`;
  const room = size / looks.length;
  const things = looks.map((look, step) =>
    place(stand(draw(look), 0.9, 0), step * room, (size - room) / 2, 1 / looks.length),
  );
  return { background, thing: things.join(''), shadow: true };
}

/** Like the cards on which the photos are shown: no edge is seen where a card is wider. */
const white = `<rect width="${size}" height="${size}" fill="#fff"/>`;

export function frame(...layers: readonly string[]): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${size} ${size}">${layers.join('')}</svg>`;
}

/** The thing in the middle, filling a share of the picture. */
function stand({ width, height, svg }: Drawing, share: number, turn: number): string {
  // Long thin things would vanish when laid straight, so they lie across.
  const ratio = width / height;
  const lean = ratio > 3.2 ? -32 : ratio < 1 / 3.2 ? 32 : turn;
  const angle = (Math.abs(lean) * Math.PI) / 180;
  const wide = width * Math.cos(angle) + height * Math.sin(angle);
  const tall = width * Math.sin(angle) + height * Math.cos(angle);
  const middle = place(svg, -width / 2, -height / 2);
  return place(place(middle, 0, 0, (size * share) / Math.max(wide, tall)), size / 2, size / 2, 1, lean);
}

/** The other side (or the same, when there is none) on squared paper with its measures. */
function onGrid(drawing: Drawing): Layers {
  const { width, height, svg } = drawing.back ?? drawing;
  const scale = (size * 0.66) / Math.max(width, height);
  const step = [1, 2, 5, 10, 20, 50].find((millimetres) => millimetres * scale > 34) ?? 100;
  const gap = step * scale;
  const x = (size - width * scale) / 2;
  const y = (size - height * scale) / 2;
  const lines = repeat(Math.ceil(size / gap) + 1, (line) => {
    const at = short((((size / 2) % gap) + line * gap) % (size + gap));
    return `M${at} 0V${size}M0 ${at}H${size}`;
  });
  const ink = '#3b5f86';
  const measure = (length: number, from: number, to: number, along: boolean) => {
    const side = along ? y - 52 : x - 52;
    const [a, b] = [short(from), short(to)];
    const text = `${Math.round(length * 10) / 10} MM`;
    const line = along
      ? `M${a} ${short(side)}H${b}M${a} ${short(side - 14)}v28M${b} ${short(side - 14)}v28`
      : `M${short(side)} ${a}V${b}M${short(side - 14)} ${a}h28M${short(side - 14)} ${b}h28`;
    const tag = `${box(-88, -22, 176, 44, 8, { fill: '#eef4f9' })}${label(text, 0, 0, 26, ink, 160)}`;
    const middle = (from + to) / 2;
    return `${path(line, { stroke: ink, line: 4 })}${place(tag, along ? middle : side, along ? side : middle, 1, along ? 0 : -90)}`;
  };
  return {
    background: `<rect width="${size}" height="${size}" fill="#eef4f9"/>${path(lines, { stroke: '#cbdbe8', line: 2 })}`,
    thing: [
      place(svg, x, y, scale),
      measure(width, x, x + width * scale, true),
      measure(height, y, y + height * scale, false),
    ].join(''),
    shadow: false,
  };
}

/** Small pieces of SVG. All drawings are in millimetres; numbers are written short. */

export function short(value: number): string {
  return String(Math.round(value * 100) / 100);
}

export interface Style {
  readonly fill?: string;
  readonly stroke?: string;
  readonly line?: number;
  readonly opacity?: number;
}

function paint({ fill = 'none', stroke, line, opacity }: Style): string {
  return [
    ` fill="${fill}"`,
    stroke ? ` stroke="${stroke}" stroke-width="${short(line ?? 0.3)}"` : '',
    opacity === undefined ? '' : ` opacity="${short(opacity)}"`,
  ].join('');
}

export function box(
  x: number,
  y: number,
  width: number,
  height: number,
  radius: number,
  style: Style,
): string {
  return `<rect x="${short(x)}" y="${short(y)}" width="${short(width)}" height="${short(height)}" rx="${short(radius)}"${paint(style)}/>`;
}

export function disc(x: number, y: number, radius: number, style: Style): string {
  return `<circle cx="${short(x)}" cy="${short(y)}" r="${short(radius)}"${paint(style)}/>`;
}

export function path(d: string, style: Style): string {
  return `<path d="${d}" stroke-linecap="round" stroke-linejoin="round"${paint(style)}/>`;
}

export function place(svg: string, x: number, y: number, scale = 1, turn = 0): string {
  const moves = [
    `translate(${short(x)} ${short(y)})`,
    turn ? `rotate(${turn})` : '',
    scale === 1 ? '' : `scale(${short(scale)})`,
  ];
  return `<g transform="${moves.filter(Boolean).join(' ')}">${svg}</g>`;
}

/** The same thing again and again along a line. */
export function repeat(count: number, draw: (step: number) => string): string {
  return Array.from({ length: count }, (_, step) => draw(step)).join('');
}

/** Lighter (above 0) or darker (below 0) by a share. */
export function shade(color: string, share: number): string {
  const target = share > 0 ? 255 : 0;
  const amount = Math.abs(share);
  const mixed = [1, 3, 5].map((at) => {
    const value = Number.parseInt(color.slice(at, at + 2), 16);
    return Math.round(value + (target - value) * amount)
      .toString(16)
      .padStart(2, '0');
  });
  return `#${mixed.join('')}`;
}

/**
 * Letters as strokes on a grid of 4 by 6, the way boards and chips are marked. Every pair of digits is a
 * point, a space lifts the pen. A font of the machine would look different (or be missing) elsewhere.
 */
const strokes: Readonly<Record<string, string>> = {
  A: '060110304146 0343',
  B: '0006 003041423303 3344453606',
  C: '4130100105163645',
  D: '0006 003041453606',
  E: '40000646 0333',
  F: '400006 0333',
  G: '41301001051636454323',
  H: '0006 4046 0343',
  I: '1030 2026 1636',
  J: '4045361605',
  K: '0006 400346',
  L: '000646',
  M: '0600234046',
  N: '06004640',
  O: '103041453616050110',
  P: '06003041423303',
  Q: '103041453616050110 2446',
  R: '06003041423303 2346',
  S: '413010010213334445361605',
  T: '0040 2026',
  U: '000516364540',
  V: '002640',
  W: '0016233640',
  X: '0046 4006',
  Y: '002340 2326',
  Z: '00400646',
  '0': '103041453616050110 3214',
  '1': '112026 1636',
  '2': '01103041420646',
  '3': '01103041423313 334445361605',
  '4': '36300444',
  '5': '400003334445361605',
  '6': '413010010516364544331304',
  '7': '004016',
  '8': '103041423313020110 133344453616050413',
  '9': '051636454130100102133343',
  '-': '1333',
  '.': '2626',
  '/': '0640',
  '+': '2125 0343',
  ':': '2222 2525',
  '%': '4006 0101 4545',
  '=': '0242 0444',
  '!': '2024 2626',
  ',': '2516',
};

/** How wide a text gets at a height. */
export function textWidth(text: string, height: number): number {
  return text.length === 0 ? 0 : (text.length * 5.6 - 1.6) * (height / 6);
}

/** A line of Latin text around a middle point, made narrower when it is longer than `room`. */
export function label(
  text: string,
  x: number,
  y: number,
  height: number,
  color: string,
  room = Number.POSITIVE_INFINITY,
): string {
  const wide = textWidth(text, height);
  const size = wide > room ? (height * room) / wide : height;
  const unit = size / 6;
  let at = x - textWidth(text, size) / 2;
  let d = '';
  for (const letter of text.toUpperCase()) {
    for (const stroke of (strokes[letter] ?? '').split(' ')) {
      for (let point = 0; point < stroke.length; point += 2) {
        const across = at + Number(stroke[point]) * unit;
        const down = y - size / 2 + Number(stroke[point + 1]) * unit;
        d += `${point === 0 ? 'M' : 'L'}${short(across)} ${short(down)}`;
      }
    }
    at += 5.6 * unit;
  }
  return d ? path(d, { stroke: color, line: Math.max(0.08, size * 0.14) }) : '';
}

/** What a picture shows, written as words: "pcb blue 27x16 pins=VCC,GND parts=so:4056+usb". */
export interface Look {
  /** Which drawing. */
  readonly kind: string;
  readonly color: string | undefined;
  /** Millimetres, when given. */
  readonly width: number | undefined;
  readonly height: number | undefined;
  /** Words that are neither colour nor size, in order. */
  readonly words: readonly string[];
  readonly options: ReadonlyMap<string, string>;
  /** The part number, for things that have it printed on them. */
  readonly mark: string;
}

/** The colours that a look can name, as they look on a product. */
export const colors: Readonly<Record<string, string>> = {
  blue: '#1f5fae',
  teal: '#0b7f8a',
  green: '#1c7a45',
  black: '#24272c',
  red: '#b8302f',
  white: '#f1f2f0',
  purple: '#5b3592',
  yellow: '#f0b920',
  orange: '#e2761b',
  grey: '#8b9299',
  silver: '#c3c9cf',
  gold: '#c99a35',
  copper: '#c4703c',
  brass: '#cfa64a',
  amber: '#d58a1d',
  brown: '#6b4526',
  pink: '#dd6f9c',
  warm: '#ffe2ad',
  clear: '#e8f1f5',
};

/** Reads a look; of repeated colours, sizes and options the last one counts. */
export function readLook(text: string, mark = ''): Look {
  const [kind = '', ...rest] = text.split(' ').filter(Boolean);
  let color: string | undefined;
  let size: RegExpExecArray | null = null;
  const words: string[] = [];
  const options = new Map<string, string>();
  for (const word of rest) {
    const split = word.indexOf('=');
    const measures = /^([0-9.]+)x([0-9.]+)$/.exec(word);
    if (split > 0) options.set(word.slice(0, split), word.slice(split + 1).replaceAll('_', ' '));
    else if (measures) size = measures;
    else if (word in colors) color = word;
    else words.push(word);
  }
  return {
    kind,
    color,
    width: size ? Number(size[1]) : undefined,
    height: size ? Number(size[2]) : undefined,
    words,
    options,
    mark,
  };
}

/** The look of a model: a whole look of its own, or its family's with some words changed. */
export function replaceLook(family: string, change: string): string {
  const first = change.split(' ')[0] ?? '';
  const isChange = first === '' || first in colors || /^[0-9.]+x[0-9.]+$/.test(first) || first.includes('=');
  return isChange ? `${family} ${change}`.trim() : change;
}

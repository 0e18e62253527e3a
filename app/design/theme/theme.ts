export type Brightness = 'light' | 'dark';

/** The palettes that a shopper can choose, in the order in which they are offered. */
export const zvPalettes = ['zelvora', 'indigo', 'copper'] as const;
export type ZvPalette = (typeof zvPalettes)[number];

interface PaletteColors {
  readonly label: string;
  /** The light mode's primary colour, and the seed of both modes. */
  readonly primary: number;
  readonly primaryOnDark: number;
  readonly darkBackground: number;
}

export const paletteColors: Readonly<Record<ZvPalette, PaletteColors>> = {
  zelvora: {
    label: 'آبی فروشگاه',
    primary: 0xff1769e8,
    primaryOnDark: 0xff82b4ff,
    darkBackground: 0xff151d2d,
  },
  indigo: {
    label: 'نیلی',
    primary: 0xff5d4bd0,
    primaryOnDark: 0xffc5b7ff,
    darkBackground: 0xff1e1a2d,
  },
  copper: {
    label: 'مسی',
    primary: 0xffa14625,
    primaryOnDark: 0xffffb18f,
    darkBackground: 0xff261c1d,
  },
};

const lightBackground = 0xfff2f6fc;

/**
 * One look of the application. Its colours live in `color-schemes.css`, so that the first paint waits
 * for no script; an element shows a theme when it carries `attributes`.
 */
export class ZelvoraTheme {
  private static readonly _themes = new Map<string, ZelvoraTheme>();

  readonly brightness: Brightness;
  readonly palette: ZvPalette;

  private constructor(brightness: Brightness, palette: ZvPalette) {
    this.brightness = brightness;
    this.palette = palette;
  }

  /** The same pair always gives the same object. */
  static forPalette(brightness: Brightness, palette: ZvPalette): ZelvoraTheme {
    const key = `${brightness} ${palette}`;
    let theme = ZelvoraTheme._themes.get(key);
    if (!theme) ZelvoraTheme._themes.set(key, (theme = new ZelvoraTheme(brightness, palette)));
    return theme;
  }

  static get light(): ZelvoraTheme {
    return ZelvoraTheme.forPalette('light', 'zelvora');
  }

  static get dark(): ZelvoraTheme {
    return ZelvoraTheme.forPalette('dark', 'zelvora');
  }

  /** Behind every page. */
  get background(): number {
    return this.brightness === 'dark' ? paletteColors[this.palette].darkBackground : lightBackground;
  }

  get attributes(): { readonly 'data-brightness': Brightness; readonly 'data-palette': ZvPalette } {
    return { 'data-brightness': this.brightness, 'data-palette': this.palette };
  }
}

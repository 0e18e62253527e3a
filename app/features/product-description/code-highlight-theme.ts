import { luminance, toward } from '../../design/theme/color-math.ts';
import type { PageLook } from '../../design/theme/page-look.ts';
import { type CodeInk, inkOfToken } from './code-ink.ts';

/*
 * Where the colours of `view/code-inks.css` come from. Nothing of this runs in the application:
 * `npx vitest run app/features/product-description/code-highlight-theme.test.ts -u` writes the file anew.
 */

/** How the tokens of one kind are written. Colours are 0xAARRGGBB. */
export interface CodeStyle {
  readonly color: number;
  readonly background?: number;
  readonly bold?: boolean;
  readonly italic?: boolean;
}

interface Shade {
  readonly color: number;
  readonly background?: number;
}

interface Writing extends Pick<CodeStyle, 'bold' | 'italic'> {
  readonly light: Shade;
  readonly dark: Shade;
}

const plain: Writing = { light: { color: 0xff24292e }, dark: { color: 0xffc9d1d9 } };

const writings: Readonly<Record<CodeInk, Writing>> = {
  keyword: { light: { color: 0xffd73a49 }, dark: { color: 0xffff7b72 } },
  title: { light: { color: 0xff6f42c1 }, dark: { color: 0xffd2a8ff } },
  value: { light: { color: 0xff005cc5 }, dark: { color: 0xff79c0ff } },
  string: { light: { color: 0xff032f62 }, dark: { color: 0xffa5d6ff } },
  symbol: { light: { color: 0xffe36209 }, dark: { color: 0xffffa657 } },
  comment: { light: { color: 0xff6a737d }, dark: { color: 0xff8b949e } },
  name: { light: { color: 0xff22863a }, dark: { color: 0xff7ee787 } },
  plain,
  section: { light: { color: 0xff005cc5 }, dark: { color: 0xff1f6feb }, bold: true },
  bullet: { light: { color: 0xff735c0f }, dark: { color: 0xfff2cc60 } },
  emphasis: { ...plain, italic: true },
  strong: { ...plain, bold: true },
  addition: {
    light: { color: 0xff22863a, background: 0xfff0fff4 },
    dark: { color: 0xffaff5b4, background: 0xff033a16 },
  },
  deletion: {
    light: { color: 0xffb31d28, background: 0xffffeef0 },
    dark: { color: 0xffffdcd7, background: 0xff67060c },
  },
};

/** The style of every kind of token on a page that looks like this; "root" is the text around them. */
export function zvCodeHighlightTheme({
  brightness,
  surface,
  onSurface,
}: Pick<PageLook, 'brightness' | 'surface' | 'onSurface'>): ReadonlyMap<string, CodeStyle> {
  const ground = opaque(surface);
  const theme = new Map<string, CodeStyle>([
    ['root', { color: zvReadableCodeColor(onSurface, ground), background: ground }],
  ]);
  for (const [token, ink] of inkOfToken) {
    const { light, dark, ...font } = writings[ink];
    const shade = brightness === 'dark' ? dark : light;
    theme.set(token, {
      ...font,
      ...shade,
      color: zvReadableCodeColor(shade.color, shade.background ?? ground),
    });
  }
  return theme;
}

const readableContrast = 4.5;
const steps = 20;

/** The colour, moved toward black or white only as far as it takes to be read on the background. */
export function zvReadableCodeColor(foreground: number, background: number): number {
  const color = opaque(toward(background, opaque(foreground), (foreground >>> 24) / 255));
  if (contrast(color, background) >= readableContrast) return color;
  const black = 0xff000000;
  const white = 0xffffffff;
  const target = contrast(black, background) >= contrast(white, background) ? black : white;
  for (let step = 1; step <= steps; step++) {
    const mixed = toward(color, target, step / steps);
    if (contrast(mixed, background) >= readableContrast) return mixed;
  }
  return target;
}

function contrast(a: number, b: number): number {
  const [light, dark] = [luminance(a), luminance(b)].sort((x, y) => y - x) as [number, number];
  return (light + 0.05) / (dark + 0.05);
}

function opaque(color: number): number {
  return (color | 0xff000000) >>> 0;
}

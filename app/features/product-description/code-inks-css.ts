/*
 * Builds the style sheet as text, first for light and then for dark pages. For each brightness it
 * works out the styles under every palette, then writes one rule per ink, or one per palette where
 * the palettes differ.
 */
import { colorScheme } from '../../design/theme/color-scheme.ts';
import { type Brightness, ZelvoraTheme, zvPalettes } from '../../design/theme/theme.ts';
import { type CodeStyle, zvCodeHighlightTheme } from './code-highlight-theme.ts';
import { inkOfToken } from './code-ink.ts';

/** The text of `view/code-inks.css`: how each ink looks in every theme. */
export function codeInksCss(): string {
  const rules = (['light', 'dark'] as const).flatMap(rulesOf);
  return `/* Written from code-highlight-theme.ts, which tells how; change the colours there. */\n${rules.join('')}`;
}

function rulesOf(brightness: Brightness): string[] {
  const themes = zvPalettes.map((palette) => {
    const scheme = colorScheme(ZelvoraTheme.forPalette(brightness, palette));
    return { palette, styles: zvCodeHighlightTheme({ ...scheme, brightness }) };
  });
  // Tokens of one ink share one style, so the last token stands for them all: "variable.language_"
  // for keyword.
  return [...new Map([...inkOfToken].map(([token, ink]) => [ink, token]))].flatMap(([ink, token]) => {
    const looks = themes.map(({ palette, styles }) => ({ palette, look: declarations(styles.get(token)) }));
    // An ink with a ground of its own, such as addition, looks alike under every palette and needs
    // just one rule, without a palette in its selector.
    const isOne = looks.every(({ look }) => look === looks[0]?.look);
    return (isOne ? looks.slice(0, 1) : looks).map(({ palette, look }) => {
      const theme = `[data-brightness='${brightness}']${isOne ? '' : `[data-palette='${palette}']`}`;
      return `\n${theme} [data-ink='${ink}'] {\n${look}}\n`;
    });
  });
}

function declarations(style: CodeStyle | undefined): string {
  if (!style) return '';
  const { color, background, bold, italic } = style;
  return [
    ...(background === undefined ? [] : [`background: ${css(background)}`]),
    `color: ${css(color)}`,
    ...(bold ? ['font-weight: 700'] : []),
    ...(italic ? ['font-style: italic'] : []),
  ]
    .map((line) => `  ${line};\n`)
    .join('');
}

function css(color: number): string {
  // The alpha is dropped and leading zeros are restored: 0xff032f62 gives "32f62", then "#032f62".
  return `#${(color & 0xffffff).toString(16).padStart(6, '0')}`;
}

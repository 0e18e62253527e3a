/*
 * Builds a style sheet as one string: each brightness is paired with each palette, and each pair
 * becomes one rule. The theme's numeric colours pass through `css` on their way into declarations,
 * gradients included. Nothing is written to disk here; the caller gets the text.
 */
import { colorScheme, fieldFill, heroGradient, primaryBackground } from './color-scheme.ts';
import { ZelvoraTheme, zvPalettes } from './theme.ts';

/** The text of `color-schemes.css`: every role of every theme as a custom property. */
export function colorSchemesCss(): string {
  const themes = (['light', 'dark'] as const).flatMap((brightness) =>
    zvPalettes.map((palette) => ZelvoraTheme.forPalette(brightness, palette)),
  );
  return `/* Written from color-scheme.ts, which tells how; change the colours there. */\n${themes.map(block).join('\n')}\n`;
}

function block(theme: ZelvoraTheme): string {
  const selector = `[data-brightness='${theme.brightness}'][data-palette='${theme.palette}']`;
  const lines = [
    `color-scheme: ${theme.brightness}`,
    `--background: ${css(theme.background)}`,
    ...Object.entries(colorScheme(theme)).map(([role, color]) => `--${kebab(role)}: ${css(color)}`),
    `--field-fill: ${css(fieldFill(theme))}`,
    `--hero-gradient: ${gradient('top right', heroGradient(theme))}`,
    `--primary-background: ${buttonGradient(theme, false)}`,
    `--primary-background-pressed: ${buttonGradient(theme, true)}`,
  ];
  // `forPalette` caches its objects, so identity finds the light default. Its rule also serves a
  // root without attributes; the two attribute selectors outrank `:root` elsewhere.
  const first = theme === ZelvoraTheme.light ? ':root,\n' : '';
  return `\n${first}${selector} {\n${lines.map((line) => `  ${line};\n`).join('')}}`;
}

function buttonGradient(theme: ZelvoraTheme, pressed: boolean): string {
  const { from, colors } = primaryBackground(theme, pressed);
  return gradient(from, colors);
}

function gradient(from: 'top left' | 'top right', colors: readonly number[]): string {
  // CSS names the corner where a gradient ends, hence the opposite one.
  const to = from === 'top left' ? 'bottom right' : 'bottom left';
  return `linear-gradient(to ${to}, ${colors.map(css).join(', ')})`;
}

function css(color: number): string {
  if (color >>> 24 === 0) return 'transparent';
  // The mask drops alpha and padding keeps leading zeros: 0xff00000f gives `#00000f`.
  return `#${(color & 0xffffff).toString(16).padStart(6, '0')}`;
}

function kebab(role: string): string {
  // `onSurface` becomes `on-surface`, the form `pageLook` reads.
  return role.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
}

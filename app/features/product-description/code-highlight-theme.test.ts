/*
 * Pins the inks of sample programs: the written style sheet against its snapshot, the reading rule
 * for single colours, and the theme map built from both. The palette loop asks the same rule about
 * interface colours, which the style sheet doesn't adjust, so a new palette is checked here too.
 */
import { expect, test } from 'vitest';
import { colorScheme } from '../../design/theme/color-scheme.ts';
import { ZelvoraTheme, zvPalettes } from '../../design/theme/theme.ts';
import { zvCodeHighlightTheme, zvReadableCodeColor } from './code-highlight-theme.ts';
import { codeInksCss } from './code-inks-css.ts';

test('the style sheet holds the inks of every theme', async () => {
  await expect(codeInksCss()).toMatchFileSnapshot('./view/code-inks.css');
});

test('texts and buttons around a program are readable as they are in every theme', () => {
  for (const brightness of ['light', 'dark'] as const) {
    for (const palette of zvPalettes) {
      const scheme = colorScheme(ZelvoraTheme.forPalette(brightness, palette));
      // A colour that comes back unmoved already has a contrast of at least 4.5 on that ground.
      const readable = (color: number, ground: number) => zvReadableCodeColor(color, ground) === color;
      expect(readable(scheme.onSurface, scheme.surface)).toBe(true);
      expect(readable(scheme.onSurface, scheme.surfaceContainerLow)).toBe(true);
      expect(readable(scheme.primary, scheme.surfaceContainerLow)).toBe(true);
    }
  }
});

test('a colour is moved toward black or white only until it can be read', () => {
  expect(zvReadableCodeColor(0xff000000, 0xffffffff)).toBe(0xff000000);
  // Half a black on white is a grey of 127, which lacks two steps.
  expect(zvReadableCodeColor(0x80000000, 0xffffffff)).toBe(0xff727272);
  // White stands out more than black on a ground this dark, so the colour climbs and its number
  // grows.
  const lifted = zvReadableCodeColor(0xff332200, 0xff101010);
  expect(lifted).toBeGreaterThan(0xff332200);
  expect(zvReadableCodeColor(lifted, 0xff101010)).toBe(lifted);
});

test('a token on a ground of its own is read on that ground', () => {
  const theme = zvCodeHighlightTheme({ brightness: 'dark', surface: 0xff151d2d, onSurface: 0xfff5f5f7 });
  expect(theme.get('root')).toEqual({ color: 0xfff5f5f7, background: 0xff151d2d });
  // Measured against 0xff033a16 and not the surface, the green needs no shift.
  expect(theme.get('addition')).toEqual({ color: 0xffaff5b4, background: 0xff033a16 });
  expect(theme.get('section')).toMatchObject({ bold: true });
});

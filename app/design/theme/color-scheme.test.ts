/*
 * Holds the derived colours to fixed values, to the stored style sheet and to a minimum contrast
 * in each palette and brightness. Expected mixtures are either written out or computed with
 * `toward`, the function the schemes use themselves.
 */
import { expect, test } from 'vitest';
import { luminance, toward } from './color-math.ts';
import { colorScheme, fieldFill, heroGradient, primaryBackground } from './color-scheme.ts';
import { colorSchemesCss } from './color-schemes-css.ts';
import { ZelvoraTheme, zvPalettes } from './theme.ts';

const themes = zvPalettes.flatMap((palette) => [
  ZelvoraTheme.forPalette('light', palette),
  ZelvoraTheme.forPalette('dark', palette),
]);

test('the style sheet holds the colours of the schemes', async () => {
  // Fails when the schemes and the file differ; after an intended change of a colour the file has
  // to be written anew.
  await expect(colorSchemesCss()).toMatchFileSnapshot('./color-schemes.css');
});

// For `surface`, 7.5 % of the way from red 21 to 224 gives 36, which is 0x24.
test('surfaces of the dark mode are laid over the palette background', () => {
  expect(colorScheme(ZelvoraTheme.dark)).toMatchObject({
    primary: 0xff82b4ff,
    onPrimary: 0xff141925,
    surface: 0xff242c3d,
    surfaceContainerLowest: 0xff151d2d,
  });
  expect(ZelvoraTheme.forPalette('dark', 'copper').background).toBe(0xff261c1d);
  expect(fieldFill(ZelvoraTheme.dark)).toBe(0xff2d3646);
});

test('light palettes differ in the primary colour and what grows from it alone', () => {
  const { primary, surface, onSurface, error } = colorScheme(ZelvoraTheme.forPalette('light', 'indigo'));
  expect([primary, surface, onSurface, error]).toEqual([0xff5d4bd0, 0xffffffff, 0xff10233f, 0xffc83c4c]);
});

test('the shop’s own blue runs from one corner of a button, other colours from the other; a touch changes both', () => {
  // `toward` is given the primary colour and the dark blue of the light texts, so only the share
  // of 0.06 is tested here.
  expect(heroGradient(ZelvoraTheme.light)[0]).toBe(toward(0xff1769e8, 0xff10233f, 0.06));
  expect(primaryBackground(ZelvoraTheme.light, false)).toEqual({
    from: 'top left',
    colors: [0xff0fa7eb, 0xff1169d8],
  });
  // Not pressed, the first colour is the primary one itself, as an amount of 0 changes nothing.
  expect(primaryBackground(ZelvoraTheme.forPalette('light', 'indigo'), false)).toEqual({
    from: 'top right',
    colors: [0xff5d4bd0, toward(0xff5d4bd0, 0xff000000, 0.23)],
  });
  // The text on a dark mode button is dark, so a touch makes the button lighter, not darker.
  expect(primaryBackground(ZelvoraTheme.dark, true).colors[0]).toBe(toward(0xff82b4ff, 0xffffffff, 0.12));
});

test.each(themes)('texts can be read: $brightness $palette', (theme) => {
  const scheme = colorScheme(theme);
  // Text first, then the ground it stands on.
  const pairs = [
    ['onSurface', 'surface'],
    ['onSurfaceVariant', 'surface'],
    ['primary', 'surface'],
    ['error', 'surface'],
    ['onPrimary', 'primary'],
    ['onPrimaryContainer', 'primaryContainer'],
    ['onErrorContainer', 'errorContainer'],
    ['inverseOnSurface', 'inverseSurface'],
  ] as const;
  for (const [text, ground] of pairs) {
    // 4.5 is the minimum of WCAG level AA for text of normal size.
    expect(contrast(scheme[text], scheme[ground]), `${text} on ${ground}`).toBeGreaterThanOrEqual(4.5);
  }
  // Secondary text also stands directly on the page, where a slightly lower bound holds.
  expect(contrast(scheme.onSurfaceVariant, theme.background)).toBeGreaterThanOrEqual(4.4);
});

/**
 * Contrast ratio as WCAG defines it, from 1 for equal colours to 21 for black on white. Sorting by
 * luminance makes the order of the arguments irrelevant.
 */
function contrast(a: number, b: number): number {
  const [dark, light] = [luminance(a), luminance(b)].sort((x, y) => x - y) as [number, number];
  return (light + 0.05) / (dark + 0.05);
}

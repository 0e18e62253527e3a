/*
 * Derives the full set of colour roles for a palette and brightness. Some roles are generated by
 * Material's algorithm from the palette's primary colour, the others are set by hand or, in the
 * dark mode, mixed from the page background. Fields, the banner and primary buttons get their
 * colours from the same theme, the latter two by way of `colorScheme`.
 */
import { DynamicScheme, Hct, Variant } from '@material/material-color-utilities';
import { luminance, toward } from './color-math.ts';
import { paletteColors, type ZelvoraTheme } from './theme.ts';

/*
 * Where the colours of `color-schemes.css` come from. Nothing of this runs in the application:
 * `npx vitest run app/design/theme/color-scheme.test.ts -u` writes the file anew.
 */

const seededRoles = [
  'primaryContainer',
  'onPrimaryContainer',
  'onSecondary',
  'secondaryContainer',
  'onSecondaryContainer',
  'tertiary',
  'onTertiary',
  'tertiaryContainer',
  'onTertiaryContainer',
  'onError',
  'errorContainer',
  'onErrorContainer',
  'outline',
  'shadow',
  'scrim',
  'inverseSurface',
  'inverseOnSurface',
  'inversePrimary',
] as const;

/**
 * The generated roles and those set by hand do not overlap; a role moved from one group to the
 * other must leave the first.
 */
export type ColorRole =
  | (typeof seededRoles)[number]
  | 'primary'
  | 'onPrimary'
  | 'secondary'
  | 'surface'
  | 'surfaceContainerLowest'
  | 'surfaceContainerLow'
  | 'surfaceContainer'
  | 'surfaceContainerHigh'
  | 'surfaceContainerHighest'
  | 'surfaceTint'
  | 'onSurface'
  | 'onSurfaceVariant'
  | 'outlineVariant'
  | 'error';

/** Colours as 0xAARRGGBB. */
export type ColorScheme = Readonly<Record<ColorRole, number>>;

const white = 0xffffffff;
const black = 0xff000000;
/**
 * The text colour of the light mode, and what the banner darkens towards in both modes.
 */
const night = 0xff10233f;

export function colorScheme(theme: ZelvoraTheme): ColorScheme {
  const { primary, primaryOnDark } = paletteColors[theme.palette];
  const dark = theme.brightness === 'dark';
  // The seed is `primary` in the dark mode too, not `primaryOnDark`; `isDark` alone makes the
  // generated roles fit a dark page.
  const seeded = new DynamicScheme({
    sourceColorHct: Hct.fromInt(primary),
    variant: Variant.TONAL_SPOT,
    contrastLevel: 0,
    isDark: dark,
  });
  // `>>> 0` keeps the numbers unsigned like the literals here; as a signed integer, an opaque
  // colour would be negative.
  const derived = Object.fromEntries(seededRoles.map((role) => [role, seeded[role] >>> 0])) as Record<
    (typeof seededRoles)[number],
    number
  >;
  if (!dark) {
    // Palettes differ here only in `primary` and the generated roles. The containers get darker
    // step by step from `Lowest` to `Highest`. A `surfaceTint` of 0 has no alpha and is thus fully
    // transparent.
    return {
      ...derived,
      primary,
      onPrimary: white,
      secondary: 0xffff8a32,
      surface: white,
      surfaceContainerLowest: white,
      surfaceContainerLow: 0xfff8fafd,
      surfaceContainer: 0xfff2f6fc,
      surfaceContainerHigh: 0xffecf1f8,
      surfaceContainerHighest: 0xffe4ebf5,
      surfaceTint: 0,
      onSurface: night,
      onSurfaceVariant: 0xff62738a,
      outlineVariant: 0xffdfe7f1,
      error: 0xffc83c4c,
    };
  }
  // The higher the share, the lighter the surface: `surfaceContainerLowest` is the bare
  // background, and `surface` (0.075) lies between `surfaceContainerLow` (0.04) and
  // `surfaceContainer` (0.095). The outline, at 0.21, is lighter than all of them.
  return {
    ...derived,
    primary: primaryOnDark,
    onPrimary: 0xff141925,
    secondary: 0xffffa55f,
    surface: nightTone(theme, 0.075),
    surfaceContainerLowest: theme.background,
    surfaceContainerLow: nightTone(theme, 0.04),
    surfaceContainer: nightTone(theme, 0.095),
    surfaceContainerHigh: nightTone(theme, 0.13),
    surfaceContainerHighest: nightTone(theme, 0.17),
    surfaceTint: 0,
    onSurface: 0xfff5f5f7,
    onSurfaceVariant: 0xffc4cddb,
    outlineVariant: nightTone(theme, 0.21),
    error: 0xffffb2bb,
  };
}

/**
 * The fill of a field; in the dark mode just below `surfaceContainerHigh`, and in the light mode
 * the same white as `surface`.
 */
export function fieldFill(theme: ZelvoraTheme): number {
  return theme.brightness === 'dark' ? nightTone(theme, 0.12) : white;
}

/** The home banner's colours, from its top right corner to its bottom left one. */
export function heroGradient(theme: ZelvoraTheme): readonly number[] {
  // The primary colour of the dark mode is pale, so it is taken much further towards `night`.
  const base = toward(colorScheme(theme).primary, night, theme.brightness === 'dark' ? 0.54 : 0.06);
  // Both shares count from `base`, not from the colour before. In the light mode the last one is
  // about 66 % of the way from primary to `night`: 1 − 0.94 × 0.36.
  return [base, toward(base, night, 0.32), toward(base, night, 0.64)];
}

/** The colours behind a primary button; the shop's own blue runs from the other corner. */
export function primaryBackground(
  theme: ZelvoraTheme,
  pressed: boolean,
): { readonly from: 'top left' | 'top right'; readonly colors: readonly [number, number] } {
  const { primary, onPrimary } = colorScheme(theme);
  // The shop's own palette is known by the value of its primary colour; if that changes in the
  // palette, it must change here too, or the button falls to the general case below.
  if (theme.brightness === 'light' && primary === 0xff1769e8) {
    const press = pressed ? 0.06 : 0;
    return {
      from: 'top left',
      colors: [toward(0xff0fa7eb, black, press), toward(0xff1169d8, black, press)],
    };
  }
  // Away from the text: white text gets a ground drawn towards black, dark text one drawn towards
  // white, so the shading does not cost contrast.
  const contrast = luminance(onPrimary) > 0.5 ? black : white;
  return {
    from: 'top right',
    colors: [toward(primary, contrast, pressed ? 0.12 : 0), toward(primary, contrast, pressed ? 0.28 : 0.23)],
  };
}

/** A surface of the dark mode: pale blue laid thinly over the page. */
function nightTone(theme: ZelvoraTheme, opacity: number): number {
  // Both colours are opaque, so the mixture is too. The result is a solid colour, not a
  // translucent layer.
  return toward(theme.background, 0xffe0ebff, opacity);
}

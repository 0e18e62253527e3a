/**
 * Every icon that the application draws, by its name in the Material Symbols. To use another one, add it
 * here: `name` is its rounded drawing, `name-fill` the filled one, `outlined/name` the one with square corners.
 * A name that does not exist fails the build.
 */
export const iconNames = [
  'add',
  'arrow_back',
  'arrow_forward',
  'check',
  'chevron_right',
  'close',
  'error',
  'home',
  'home-fill',
  'keyboard_arrow_down',
  'more_horiz',
  'outlined/image',
  'search',
] as const;

export type IconName = (typeof iconNames)[number];

/**
 * Every icon that the application draws, by its name in the Material Symbols. To use another one, add it
 * here: `name` is its rounded drawing, `name-fill` the filled one, `outlined/name` the one with square corners.
 * A name that does not exist fails the build.
 */
export const iconNames = [
  'add',
  'add_shopping_cart',
  'arrow_back',
  'arrow_forward',
  'call',
  'check',
  'chevron_right',
  'close',
  'download',
  'favorite',
  'favorite-fill',
  'home',
  'home-fill',
  'keyboard_arrow_down',
  'mobile_vibrate',
  'more_horiz',
  'notifications',
  'outlined/image',
  'person',
  'person-fill',
  'refresh',
  'search',
  'shopping_bag',
  'shopping_bag-fill',
  'tune',
  'view_agenda',
  'wifi',
] as const;

export type IconName = (typeof iconNames)[number];

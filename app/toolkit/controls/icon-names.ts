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
  'check_circle-fill',
  'chevron_right',
  'close',
  'delete',
  'do_not_disturb_on',
  'download',
  'error',
  'favorite',
  'favorite-fill',
  'home',
  'home-fill',
  'info',
  'keyboard_arrow_down',
  'link',
  'mobile_vibrate',
  'more_horiz',
  'notifications',
  'outlined/image',
  'person',
  'person-fill',
  'refresh',
  'remove',
  'search',
  'share',
  'shopping_bag',
  'shopping_bag-fill',
  'timelapse',
  'tune',
  'view_agenda',
  'warning',
  'wifi',
] as const;

export type IconName = (typeof iconNames)[number];

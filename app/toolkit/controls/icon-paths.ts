import category from '@material-symbols/svg-400/outlined/category.svg?raw';
import image from '@material-symbols/svg-400/outlined/image.svg?raw';
import add from '@material-symbols/svg-400/rounded/add.svg?raw';
import arrowForward from '@material-symbols/svg-400/rounded/arrow_forward.svg?raw';
import check from '@material-symbols/svg-400/rounded/check.svg?raw';
import checkCircleFill from '@material-symbols/svg-400/rounded/check_circle-fill.svg?raw';
import chevronLeft from '@material-symbols/svg-400/rounded/chevron_left.svg?raw';
import close from '@material-symbols/svg-400/rounded/close.svg?raw';
import doNotDisturbOn from '@material-symbols/svg-400/rounded/do_not_disturb_on.svg?raw';
import favorite from '@material-symbols/svg-400/rounded/favorite.svg?raw';
import favoriteFill from '@material-symbols/svg-400/rounded/favorite-fill.svg?raw';
import home from '@material-symbols/svg-400/rounded/home.svg?raw';
import homeFill from '@material-symbols/svg-400/rounded/home-fill.svg?raw';
import keyboardArrowDown from '@material-symbols/svg-400/rounded/keyboard_arrow_down.svg?raw';
import menu from '@material-symbols/svg-400/rounded/menu.svg?raw';
import moreVert from '@material-symbols/svg-400/rounded/more_vert.svg?raw';
import person from '@material-symbols/svg-400/rounded/person.svg?raw';
import personFill from '@material-symbols/svg-400/rounded/person-fill.svg?raw';
import qrCodeScanner from '@material-symbols/svg-400/rounded/qr_code_scanner.svg?raw';
import refresh from '@material-symbols/svg-400/rounded/refresh.svg?raw';
import search from '@material-symbols/svg-400/rounded/search.svg?raw';
import shoppingBag from '@material-symbols/svg-400/rounded/shopping_bag.svg?raw';
import shoppingBagFill from '@material-symbols/svg-400/rounded/shopping_bag-fill.svg?raw';
import starShine from '@material-symbols/svg-400/rounded/star_shine.svg?raw';
import viewAgenda from '@material-symbols/svg-400/rounded/view_agenda.svg?raw';
import type { IconName } from './icon-names.ts';

const drawings: Partial<Record<IconName, string>> = {
  add,
  arrow_forward: arrowForward,
  check,
  'check_circle-fill': checkCircleFill,
  chevron_left: chevronLeft,
  close,
  do_not_disturb_on: doNotDisturbOn,
  favorite,
  'favorite-fill': favoriteFill,
  home,
  'home-fill': homeFill,
  keyboard_arrow_down: keyboardArrowDown,
  menu,
  more_vert: moreVert,
  'outlined/category': category,
  'outlined/image': image,
  person,
  'person-fill': personFill,
  qr_code_scanner: qrCodeScanner,
  refresh,
  search,
  shopping_bag: shoppingBag,
  'shopping_bag-fill': shoppingBagFill,
  star_shine: starShine,
  view_agenda: viewAgenda,
};

/**
 * The icons of the home page and of product tiles, drawn in place. The sprite with all others is fetched when one of
 * them is first needed; and for a reference to it the browser builds a page within the page, which a list of products
 * would have hundreds of. Each icon here adds to what the application loads at its start.
 */
export const iconPaths: Partial<Record<string, string>> = {};
bringIcons(drawings);

/** For a page whose icons must be there in its first picture: they come with its own code. */
export function bringIcons(drawings: Partial<Record<IconName, string>>): void {
  for (const [name, drawing] of Object.entries(drawings)) iconPaths[name] = / d="([^"]+)"/.exec(drawing)?.[1];
}

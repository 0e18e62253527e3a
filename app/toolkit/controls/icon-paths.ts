import add from '@material-symbols/svg-400/rounded/add.svg?raw';
import check from '@material-symbols/svg-400/rounded/check.svg?raw';
import stock from '@material-symbols/svg-400/rounded/check_circle-fill.svg?raw';
import chevronLeft from '@material-symbols/svg-400/rounded/chevron_left.svg?raw';
import none from '@material-symbols/svg-400/rounded/do_not_disturb_on.svg?raw';
import favorite from '@material-symbols/svg-400/rounded/favorite.svg?raw';
import isFavorite from '@material-symbols/svg-400/rounded/favorite-fill.svg?raw';
import down from '@material-symbols/svg-400/rounded/keyboard_arrow_down.svg?raw';
import type { IconName } from './icon-names.ts';

const drawings: Partial<Record<IconName, string>> = {
  add,
  check,
  'check_circle-fill': stock,
  chevron_left: chevronLeft,
  do_not_disturb_on: none,
  favorite,
  'favorite-fill': isFavorite,
  keyboard_arrow_down: down,
};

/**
 * The icons of which a list of products holds hundreds, drawn in place: for a reference to the sprite the browser
 * builds a page within the page. Each of them adds to what the application loads at its start.
 */
export const iconPaths: Partial<Record<string, string>> = Object.fromEntries(
  Object.entries(drawings).map(([name, drawing]) => [name, / d="([^"]+)"/.exec(drawing)?.[1]]),
);

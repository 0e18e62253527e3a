import type { RouteOfPage } from '../app-state/pages.ts';
import { StateError } from '../base/errors.ts';

let table: RouteOfPage | undefined;

/** Brings the table of all pages. */
export function learnPages(routeOf: RouteOfPage): void {
  table = routeOf;
}

/**
 * Draws a page by its description. The table that knows how comes with the whole hub, so that the first screen does
 * not wait for it, however many pages there are; before that no touch leads anywhere.
 */
export const routeOfPage: RouteOfPage = (page) => {
  if (!table) throw new StateError('No page opens before the hub is whole');
  return table(page);
};

import type { PageStackController } from '../toolkit/pages/page-stack.ts';
import type { RouteOptions, RouteTransition, StackRoute } from '../toolkit/pages/stack-route.ts';
import type { Page } from './page.ts';

/** How a page is drawn on a page stack, and under which name. */
export type RouteOfPage = (page: Page) => RouteOptions;

/** The router: opens pages by their description. */
export class Pages {
  private readonly _stack: PageStackController;
  private readonly _routeOf: RouteOfPage;

  constructor(stack: PageStackController, routeOf: RouteOfPage) {
    this._stack = stack;
    this._routeOf = routeOf;
  }

  open(page: Page, options: { readonly transition?: RouteTransition } = {}): StackRoute {
    return this._stack.open({ ...this._routeOf(page), ...options });
  }

  /** Opens a page in place of the topmost one, whose name it takes over unless it shall be known under its own. */
  replace(page: Page, { underOwnName = false } = {}): void {
    const { name } = this._stack.top;
    const keepsName = !underOwnName && name !== undefined;
    void this._stack.replace({ ...this._routeOf(page), ...(keepsName && { name }) });
  }
}

import type { ViewContext } from '../design/view-context.ts';
import type { PageStackController } from '../toolkit/pages/page-stack.ts';
import type { Pages } from './pages.ts';

/** The page on whose behalf something is done. After an `await` it tells how things are by then. */
export interface PageContext extends ViewContext {
  /** Where the page lies. */
  readonly stack: PageStackController;
  readonly pages: Pages;
  /** The application as a whole: what takes longer speaks from there, whatever becomes of the page. */
  readonly root: PageContext;
}

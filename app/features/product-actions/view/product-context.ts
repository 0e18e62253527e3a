import type { Pages } from '../../../app-state/pages.ts';
import type { ViewContext } from '../../../design/view-context.ts';
import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';

/** The page on which something was asked of a product. It tells the present, also after a wait. */
export interface ProductContext extends ViewContext {
  /** Where the page lies. */
  readonly stack: PageStackController;
  readonly pages: Pages;
  /** The application as a whole: what takes longer speaks from there, whatever becomes of the page. */
  readonly root: ProductContext;
}

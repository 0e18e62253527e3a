import type { AppState } from '../../app-state/app-state.ts';
import type { ViewContext } from '../../design/view-context.ts';
import type { StoreLink } from '../../domain/store-link.ts';
import type { PageStackController } from '../../toolkit/page-stack.ts';

/** Draws the pages to which products lead. They go to the page stack as they are. */
export interface ProductActionPages {
  login(state: AppState): unknown;
  comparison(state: AppState): unknown;
  /** `onOpenCart` is called when the checkout finds that the cart must be seen first. */
  checkout(state: AppState, link: StoreLink, onOpenCart: () => void): unknown;
}

/** The page on which something was asked of a product. It tells the present, also after a wait. */
export interface ProductContext extends ViewContext {
  /** Where the page lies. */
  readonly stack: PageStackController;
  /** The application as a whole: what takes longer speaks from there, whatever becomes of the page. */
  readonly root: ProductContext;
  readonly pages: ProductActionPages;
}

import type { CatalogChange } from '../../domain/catalog-change.ts';
import type { ViewerCounts } from '../viewer-counts.ts';

/** Who hears what the shop tells everybody, whichever road it comes on. */
export interface CatalogListener {
  /** With `replica` the change concerns the offline catalog too. */
  readonly onCatalogChange: (change: CatalogChange, replica: boolean) => void;
  readonly onViewerCounts: (counts: ViewerCounts) => void;
}

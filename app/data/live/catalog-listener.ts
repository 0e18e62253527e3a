import type { CatalogChange } from '../../domain/catalog-change.ts';
import type { ViewerCounts } from '../viewer-counts.ts';

/** Who hears what the shop tells everybody, whichever road it comes on. */
export interface CatalogListener {
  readonly onCatalogChange: (change: CatalogChange) => void;
  readonly onViewerCounts: (counts: ViewerCounts) => void;
}

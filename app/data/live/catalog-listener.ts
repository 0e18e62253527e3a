import type { CatalogChange } from '../../domain/catalog-change.ts';
import type { ViewerCounts } from '../viewer-counts.ts';

/** Observer of the public events about the catalog, whichever transport they come by. */
export interface CatalogListener {
  readonly onCatalogChange: (change: CatalogChange) => void;
  readonly onViewerCounts: (counts: ViewerCounts) => void;
}

import type { PlayFeedback } from '../../design/haptic.ts';
import { CatalogFeature } from '../../domain/catalog-feature.ts';
import type { CatalogQuery } from '../../domain/catalog-query.ts';
import type { Preferences } from '../../platform/platform.ts';

interface Surroundings {
  readonly preferences: Preferences;
  readonly feedback: PlayFeedback;
  readonly notify: () => void;
}

const gridKey = 'grid';
const photosOnlyKey = 'catalog.explore.photosOnly';

/** Preferences of browsing: grid or rows, and photos only. */
export class BrowseChoices {
  private readonly _hub: Surroundings;
  private readonly _photoExploration: boolean;
  private _grid: boolean;
  private _photosOnly: boolean;

  constructor(hub: Surroundings, photoExploration: boolean) {
    const { preferences } = hub;
    this._hub = hub;
    this._photoExploration = photoExploration;
    this._grid = preferences.getBool(gridKey) ?? true;
    this._photosOnly = photoExploration && preferences.getBool(photosOnlyKey) !== false;
  }

  /** As a grid, or as rows. */
  get grid(): boolean {
    return this._grid;
  }

  /** Products without a photo are left out while nothing is searched. */
  get photosOnly(): boolean {
    return this._photosOnly;
  }

  toggleGrid(): void {
    this._grid = !this._grid;
    this._hub.feedback();
    void this._hub.preferences.setBool(gridKey, this._grid);
    this._hub.notify();
  }

  /** Remembers whether the shopper wants photos only; a search says nothing about that. */
  learnFrom(query: CatalogQuery): void {
    if (!this._explores(query)) return;
    const photosOnly = query.filters.features.has(CatalogFeature.images);
    if (photosOnly === this._photosOnly) return;
    this._photosOnly = photosOnly;
    void this._hub.preferences.setBool(photosOnlyKey, photosOnly);
  }

  /** The query as it is asked, with the photo filter that goes with the shopper's choice. */
  applyTo(query: CatalogQuery): CatalogQuery {
    if (!this._explores(query)) return query;
    const { filters } = query;
    const hasFilter = filters.features.has(CatalogFeature.images);
    if (!this._photosOnly) return query.copyWith({ browsePhotos: hasFilter });
    return query.copyWith({
      browsePhotos: true,
      filters: hasFilter ? filters : filters.toggle(CatalogFeature.images),
    });
  }

  private _explores(query: CatalogQuery): boolean {
    return this._photoExploration && query.search.trim() === '';
  }
}

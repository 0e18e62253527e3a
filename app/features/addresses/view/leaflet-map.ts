import { type Coords, type DoneCallback, GridLayer, type LatLng, Map as Leaflet, Point } from 'leaflet';
import { AddressLocation } from '../address-location.ts';
import type { AddressMapConfig } from '../address-map-config.ts';
import type { MapTiles } from '../map-tiles.ts';
import type { MapCamera } from './address-picker-state.ts';
import { TapGestures } from './tap-gestures.ts';

/** Nearer to the poles this kind of map has nothing. */
const highestLatitude = 85;

export interface LeafletMapOptions {
  readonly config: AddressMapConfig;
  readonly tiles: Pick<MapTiles, 'load'>;
  readonly initial: AddressLocation;
  /** Whether the map may glide to where it is sent. */
  readonly animates: () => boolean;
  readonly onTap: (point: AddressLocation) => void;
  /** The shopper has moved the map; it never tells of what it was told to do. */
  readonly onGesture: (center: AddressLocation) => void;
}

/** What Leaflet keeps for its own gestures; ours need it as well. */
interface SmoothMoves {
  /** Ends a gliding zoom at once; while one runs, the map would not hear where else to go. */
  _onZoomTransitionEnd(): void;
  _stop(): void;
  _moveStart(zoomChanged: boolean, noMoveStart: boolean): void;
  _move(center: LatLng, zoom: number, data: { pinch: true; round: false }): void;
  _moveEnd(zoomChanged: boolean): void;
}

/** Leaflet with tiles that come through the host, and with gestures of our own. */
export class LeafletMap implements MapCamera {
  private readonly _options: LeafletMapOptions;
  private readonly _map: Leaflet;
  private readonly _smooth: SmoothMoves;
  private readonly _taps: TapGestures;
  private readonly _sizes: ResizeObserver;
  /** It is on its way to where it was sent. */
  private _isSent = false;
  private _isResizing = false;
  private _mustResize = false;

  constructor(element: HTMLElement, options: LeafletMapOptions) {
    const { config, tiles, initial } = options;
    this._options = options;
    const map = new Leaflet(element, {
      attributionControl: false,
      zoomControl: false,
      zoomSnap: 0,
      minZoom: config.minZoom,
      maxZoom: config.maxZoom,
      bounceAtZoomLimits: false,
      boxZoom: false,
      // Its own would take every first tap for a single one.
      doubleClickZoom: false,
    });
    this._map = map;
    this._smooth = map as unknown as SmoothMoves;
    map.setView([bounded(initial.lat), initial.lon], config.initialZoom, { animate: false });
    map.on('move', () => {
      if (!this._isSent && !this._isResizing) options.onGesture(this.center);
    });
    map.on('dragstart', () => this._arrived());
    map.on('moveend', () => {
      if (!this._isResizing) this._arrived();
    });
    new TileLayer(tiles, config).addTo(map);
    this._taps = new TapGestures(element, this._tapActions());
    this._sizes = new ResizeObserver(() => this._resize());
    this._sizes.observe(element);
  }

  get center(): AddressLocation {
    return pointOf(this._map.getCenter());
  }

  get zoom(): number {
    return this._map.getZoom();
  }

  move(center: AddressLocation, zoom: number): void {
    this._smooth._onZoomTransitionEnd();
    this._isSent = true;
    this._map.setView([bounded(center.lat), center.lon], zoom, this._motion());
  }

  dispose(): void {
    this._sizes.disconnect();
    this._taps.dispose();
    this._map.off();
    // Leaflet would still end a gliding zoom on the map that is gone.
    this._smooth._onZoomTransitionEnd();
    this._map.remove();
  }

  /** Leaflet glides to near places and jumps to far ones, unless it may not glide. */
  private _motion() {
    return this._options.animates() ? {} : { animate: false };
  }

  private _arrived(): void {
    this._isSent = false;
    if (this._mustResize) this._resize();
  }

  /** Keeps the same place in the middle. A map on its way would miss its aim, and is left alone until then. */
  private _resize(): void {
    this._mustResize = this._isSent;
    if (this._isSent) return;
    this._isResizing = true;
    this._map.invalidateSize({ animate: false });
    this._isResizing = false;
  }

  private _tapActions() {
    const { _map: map, _smooth: smooth } = this;
    const placeOf = ({ x, y }: { readonly x: number; readonly y: number }) => {
      const { left, top } = map.getContainer().getBoundingClientRect();
      return map.containerPointToLatLng(new Point(x - left, y - top));
    };
    let from = { center: map.getCenter(), zoom: map.getZoom() };
    return {
      tap: (spot: { x: number; y: number }) => this._options.onTap(pointOf(placeOf(spot))),
      doubleTap: (spot: { x: number; y: number }) => {
        map.setZoomAround(placeOf(spot), map.getZoom() + 1, this._motion());
      },
      beginZoom: () => {
        smooth._onZoomTransitionEnd();
        smooth._stop();
        from = { center: map.getCenter(), zoom: map.getZoom() };
        smooth._moveStart(true, false);
      },
      zoom: (steps: number) => {
        const zoom = Math.min(map.getMaxZoom(), Math.max(map.getMinZoom(), from.zoom + steps));
        smooth._move(from.center, zoom, { pinch: true, round: false });
      },
      endZoom: () => smooth._moveEnd(true),
    };
  }
}

class TileLayer extends GridLayer {
  private readonly _source: LeafletMapOptions['tiles'];
  private readonly _loads = new WeakMap<HTMLElement, AbortController>();

  constructor(source: LeafletMapOptions['tiles'], { minZoom, maxZoom }: AddressMapConfig) {
    super({
      // Tiles come in whole zooms; between them, and beyond the last, they are stretched.
      minZoom: Math.floor(minZoom),
      maxZoom: Math.ceil(maxZoom),
      maxNativeZoom: Math.trunc(maxZoom),
      updateWhenIdle: false,
    });
    this._source = source;
    this.on('tileunload', ({ tile }) => this._loads.get(tile)?.abort());
  }

  protected override createTile({ x, y, z }: Coords, done: DoneCallback): HTMLElement {
    const tile = document.createElement('img');
    tile.alt = '';
    const load = new AbortController();
    this._loads.set(tile, load);
    this._show(tile, z, x, y, load.signal).then(
      () => done(undefined, tile),
      (error: unknown) => {
        if (!load.signal.aborted) done(error instanceof Error ? error : new Error(String(error)), tile);
      },
    );
    return tile;
  }

  private async _show(tile: HTMLImageElement, z: number, x: number, y: number, signal: AbortSignal) {
    const bytes = await this._source.load(z, x, y, signal);
    const address = URL.createObjectURL(new Blob([bytes as Uint8Array<ArrayBuffer>]));
    tile.src = address;
    await tile.decode().finally(() => URL.revokeObjectURL(address));
  }
}

function bounded(latitude: number): number {
  return Math.min(highestLatitude, Math.max(-highestLatitude, latitude));
}

/** Wraps the longitude: the map goes around the earth more than once. */
function pointOf(place: LatLng): AddressLocation {
  const { lat, lng } = place.wrap();
  return new AddressLocation(Math.min(90, Math.max(-90, lat)), lng);
}

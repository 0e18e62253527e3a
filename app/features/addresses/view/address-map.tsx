import 'leaflet/dist/leaflet.css';
import { useEffect, useEffectEvent, useRef } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { useDeviceSettings } from '../../../toolkit/device.tsx';
import type { AddressLocation } from '../address-location.ts';
import type { AddressMapConfig } from '../address-map-config.ts';
import { MapTiles } from '../map-tiles.ts';
import styles from './address-map.module.css';
import type { MapCamera } from './address-picker-state.ts';
import { LeafletMap, type LeafletMapOptions } from './leaflet-map.ts';

export interface AddressMapProps extends Pick<LeafletMapOptions, 'onTap' | 'onGesture'> {
  readonly config: AddressMapConfig;
  readonly initial: AddressLocation;
  readonly onReady: (camera: MapCamera) => void;
  /** Whether the map has holes. */
  readonly onHoles: (hasHoles: boolean) => void;
}

/** Interactive map of the shop. Its library is loaded lazily, with the first map that is shown. */
export function AddressMap({ config, initial, onReady, onHoles, ...listeners }: AddressMapProps) {
  const { platform, recovery } = useAppState();
  const element = useRef<HTMLDivElement>(null);
  const isStill = useDeviceSettings((settings) => settings.reducedMotion);
  const open = useEffectEvent((container: HTMLElement) => {
    const tiles = new MapTiles(platform, config.tileUrl);
    const holes = new Set<object>();
    const load: MapTiles['load'] = (zoom, x, y, signal) => {
      const tile = {};
      const fill = () => holes.delete(tile) && onHoles(holes.size > 0);
      const read = async () => {
        const bytes = await tiles.load(zoom, x, y, signal).catch((error: unknown) => {
          if (!signal?.aborted) onHoles(holes.add(tile).size > 0);
          throw error;
        });
        fill();
        return bytes;
      };
      signal?.addEventListener('abort', fill, { once: true }); // nobody sees it any more
      return recovery.insist(read, () => !signal?.aborted);
    };
    const map = new LeafletMap(container, {
      config,
      tiles: { load },
      initial,
      animates: () => mayAnimate(),
      onTap: (point) => tell('onTap', point),
      onGesture: (point) => tell('onGesture', point),
    });
    onReady(map);
    return () => {
      map.dispose();
      tiles.close();
    };
  });
  const mayAnimate = useEffectEvent(() => !isStill);
  const tell = useEffectEvent((name: 'onTap' | 'onGesture', point: AddressLocation) =>
    listeners[name](point),
  );
  useEffect(() => (element.current ? open(element.current) : undefined), []);
  // Leaflet reckons from the left.
  return <div ref={element} className={styles.map} dir="ltr" role="application" aria-label="نقشه" />;
}

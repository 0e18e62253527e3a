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

export interface AddressMapProps extends Pick<LeafletMapOptions, 'onTap' | 'onGesture' | 'onTileFailed'> {
  readonly config: AddressMapConfig;
  readonly initial: AddressLocation;
  readonly onReady: (camera: MapCamera) => void;
}

/** The shop's map, to be moved and touched. Its code comes with the first map that is shown. */
export function AddressMap({ config, initial, onReady, ...listeners }: AddressMapProps) {
  const { platform } = useAppState();
  const element = useRef<HTMLDivElement>(null);
  const isStill = useDeviceSettings((settings) => settings.reducedMotion);
  const open = useEffectEvent((container: HTMLElement) => {
    const tiles = new MapTiles(platform, config.tileUrl);
    const map = new LeafletMap(container, {
      config,
      tiles,
      initial,
      animates: () => mayAnimate(),
      onTap: (point) => tell('onTap', point),
      onGesture: (point) => tell('onGesture', point),
      onTileFailed: () => listeners.onTileFailed(),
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

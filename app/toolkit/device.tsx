import { createContext, type ReactNode, use, useMemo } from 'react';
import { silence } from '../base/change-notifier.ts';
import { StateError } from '../base/errors.ts';
import type { Device, DeviceSettings } from '../platform/platform.ts';
import { PlaceContext } from './pages/place.tsx';
import { ViewPlace } from './pages/view-place.ts';
import { useListenable } from './use-listenable.tsx';

interface DeviceInUse {
  readonly device: Device | undefined;
  readonly reducedMotion: boolean;
}

const DeviceContext = createContext<DeviceInUse>({ device: undefined, reducedMotion: false });

/** What holds for a view that stands outside a `DeviceProvider`, as in the tests of small views. */
const plainSettings: DeviceSettings = {
  dark: false,
  reducedMotion: false,
  accessibleNavigation: false,
  boldText: false,
  highContrast: false,
  scaleText: (points) => points,
};

/** Lends the device to the views inside. `reducedMotion` is the shopper's wish from the application's settings. */
export function DeviceProvider({
  device,
  reducedMotion = false,
  children,
}: {
  device: Device;
  reducedMotion?: boolean;
  children: ReactNode;
}) {
  const inUse = useMemo(() => ({ device, reducedMotion }), [device, reducedMotion]);
  const place = useMemo(() => new ViewPlace({ application: device }), [device]);
  return (
    <DeviceContext value={inUse}>
      <PlaceContext value={place}>{children}</PlaceContext>
    </DeviceContext>
  );
}

export function useDevice(): Device {
  const { device } = use(DeviceContext);
  if (!device) throw new StateError('No device around this view');
  return device;
}

export function useOptionalDevice(): Device | undefined {
  return use(DeviceContext).device;
}

/** What the shopper asked of the phone and of the application; with `select` one part of it. */
export function useDeviceSettings(): DeviceSettings;
export function useDeviceSettings<S>(select: (settings: DeviceSettings) => S): S;
export function useDeviceSettings(select?: (settings: DeviceSettings) => unknown): unknown {
  const { device, reducedMotion } = use(DeviceContext);
  return useListenable(device ?? silence, () => {
    const settings = device?.settings ?? plainSettings;
    const wished = reducedMotion && !settings.reducedMotion ? { ...settings, reducedMotion } : settings;
    return select ? select(wished) : wished;
  });
}

/** The size in which a text of `points` is shown. */
export function useScaledText(points: number): number {
  return useDeviceSettings((settings) => settings.scaleText(points));
}

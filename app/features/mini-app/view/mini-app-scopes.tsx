/**
 * The folder `mini-app` is for the shop inside a messenger: its pages ask here for what a messenger lends them, and
 * on a phone, where nothing of it exists, they are told so.
 */

import { createContext, type ReactNode, use } from 'react';
import { DeviceProvider, useDevice } from '../../../toolkit/device.tsx';

/** How a messenger wants the application inside it to look. */
export interface MiniAppPresentation {
  readonly fullScreen: boolean;
  readonly ownHeader: boolean;
  readonly ownColors: boolean;
  readonly settings: Readonly<Record<string, string>>;
}

interface MiniAppRuntime {
  /** Speaks with the messenger; there is none on a phone. */
  readonly controller: undefined;
  readonly presentation: MiniAppPresentation;
}

/** Without a messenger around it the application looks as it is. */
const phone: MiniAppRuntime = {
  controller: undefined,
  presentation: { fullScreen: false, ownHeader: false, ownColors: false, settings: {} },
};

export const MiniAppRuntimeScope = createContext(phone);
/** Whether the messenger may hand over the shopper's phone number. */
export const MiniAppContactScope = createContext(false);

export function useMiniAppController(): MiniAppRuntime['controller'] {
  return use(MiniAppRuntimeScope).controller;
}

/** Rests where the phone or the shopper wants no motion. */
export function MiniAppViewport({
  reducedMotion,
  children,
}: {
  reducedMotion: boolean;
  children: ReactNode;
}) {
  return (
    <DeviceProvider device={useDevice()} reducedMotion={reducedMotion}>
      {children}
    </DeviceProvider>
  );
}

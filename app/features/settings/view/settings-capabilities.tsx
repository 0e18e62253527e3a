import { createContext, use } from 'react';

/** Which settings make sense where the application runs. */
export interface SettingsCapabilities {
  readonly network: boolean;
  readonly haptics: boolean;
  readonly audio: boolean;
  readonly deviceFeatures: boolean;
  readonly transfers: boolean;
}

/** On a phone all of them do. */
const phone: SettingsCapabilities = {
  network: true,
  haptics: true,
  audio: true,
  deviceFeatures: true,
  transfers: true,
};

export const SettingsCapabilitiesScope = createContext(phone);

export function useSettingsCapabilities(): SettingsCapabilities {
  return use(SettingsCapabilitiesScope);
}

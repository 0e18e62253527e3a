import type { Preferences } from '../platform/platform.ts';

/** The proxy that the shopper has chosen, as the host takes it; null where connections go directly. */
export function storedProxy(preferences: Preferences): string | null {
  const host = preferences.getBool('proxy.enabled') && preferences.getString('proxy.host');
  return host ? `${host}:${preferences.getInt('proxy.port') ?? 8080}` : null;
}

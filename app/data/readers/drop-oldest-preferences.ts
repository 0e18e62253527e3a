import type { Preferences } from '../../platform/platform.ts';

/** Leaves at most `most` preferences of one kind; the ones first written go. */
export function dropOldestPreferences(preferences: Preferences, prefix: string, most: number): void {
  const keys = preferences.keys().filter((key) => key.startsWith(prefix));
  for (const key of keys.slice(0, Math.max(0, keys.length - most))) void preferences.remove(key);
}

import '../../base/html-text.ts';
import { StoreRepository } from '../../data/store-repository.ts';
import type { Platform, Preferences } from '../../platform/platform.ts';
import { CatalogRefreshWorker } from './catalog-refresh-worker.ts';

const nothing = () => undefined;
const notStored = async () => false;

/** The shopper's settings are no business of this work, and it must not write over those of the open application. */
const noPreferences: Preferences = {
  keys: () => [],
  has: () => false,
  getBool: nothing,
  getInt: nothing,
  getString: nothing,
  getStringList: nothing,
  loadString: async () => undefined,
  setBool: notStored,
  setInt: notStored,
  setString: notStored,
  setStringList: notStored,
  remove: notStored,
};

/** Headless mode: renews the offline catalog when the phone asks for it, in a page without a screen. */
export async function runHeadlessCatalogRefresh(platform: Platform): Promise<void> {
  const worker = new CatalogRefreshWorker({
    channels: platform.channels,
    subscription: undefined,
    repositoryFactory: async () => new StoreRepository({ ...platform, preferences: noPreferences }),
    ownsRepository: true,
  });
  await worker.start();
}

import { ChangeNotifier } from '../../base/change-notifier.ts';
import type { ContentDemandApi } from './content-demand-api.ts';
import type { PreferencesContentIntentStore } from './preferences-content-intent-store.ts';

/** Requests for content that a product lacks. @notAvailable */
export class ContentDemandController extends ChangeNotifier {
  constructor(_api: ContentDemandApi, _store: PreferencesContentIntentStore) {
    super();
  }

  async initialize(): Promise<void> {}
}

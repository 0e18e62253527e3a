import type { AppState } from '../../../app-state/app-state.ts';
import { objectMap } from '../../../base/json.ts';

/** The shop wants a phone of the shopper, who has come without one. */
export function needsPhone(hub: AppState): boolean {
  return (
    hub.auth.hasAccount &&
    hub.capability('native_phone_verification') &&
    objectMap(hub.auth.profile.identity).requires_phone_verification === true
  );
}

import type { AppState } from '../../../app-state/app-state.ts';

/** Whether the account still lacks the phone number that the shop wants. */
export function needsPhone(hub: AppState): boolean {
  return hub.auth.hasAccount && hub.capability('native_phone_verification') && hub.auth.phoneRequired;
}

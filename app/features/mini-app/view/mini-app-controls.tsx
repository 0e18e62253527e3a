import { use } from 'react';
import type { AuthController } from '../../sign-in/auth-controller.ts';
import { MiniAppContactScope, useMiniAppController } from './mini-app-scopes.tsx';

/**
 * What only a messenger around the application could do: sign in with its account, hand over a phone number, pass on
 * a page. Their places are in the pages already; they are empty as long as there is no messenger.
 */

export function MiniAppTelegramSignInButton(_: {
  auth: AuthController;
  /** What is left to do once the shopper is signed in. */
  onCompleted?: (() => Promise<unknown>) | undefined;
}): null {
  return useMiniAppController() ?? null;
}

export function MiniAppContactPanel(_: { auth: AuthController }): null {
  use(MiniAppContactScope);
  return null;
}

export function MiniAppShareButton(): null {
  return useMiniAppController() ?? null;
}

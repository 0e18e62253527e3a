import type { AuthController } from './auth-controller.ts';

/** Whether a private page may still show what it holds, else why not. */
export type SessionStanding = 'open' | 'not-active' | 'merge-open' | 'ended' | 'other-session';

type Session = Pick<
  AuthController,
  'privateContextAllowed' | 'mergeNeedsRecovery' | 'isMiniApp' | 'hasAccount' | 'sessionId'
>;

/** Whether a private page still belongs to the signed-in session; `opened` is the one for which it was opened. */
export function sessionStanding(auth: Session, opened: string | undefined): SessionStanding {
  const isSame = opened !== undefined && auth.hasAccount && auth.sessionId === opened;
  if (isSame && !auth.mergeNeedsRecovery) return 'open';
  if (!auth.privateContextAllowed) return 'not-active';
  if (auth.mergeNeedsRecovery) return 'merge-open';
  return auth.hasAccount ? 'other-session' : 'ended';
}

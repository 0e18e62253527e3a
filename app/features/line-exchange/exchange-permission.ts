import type { AuthController } from '../sign-in/auth-controller.ts';

type Session = Pick<AuthController, 'isMiniApp' | 'privateContextAllowed' | 'sessionIdentity' | 'signedIn'>;

/** Lists pass between phones only where accounts are allowed at all. */
export function mayExchange({ isMiniApp, privateContextAllowed }: Session): boolean {
  return privateContextAllowed && !isMiniApp;
}

/** An order belongs to the session that has loaded it. */
export function canReadOrder(auth: Session, owner: string | undefined): boolean {
  return Boolean(owner) && mayExchange(auth) && auth.signedIn && auth.sessionIdentity === owner;
}

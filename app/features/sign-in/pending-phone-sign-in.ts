import type { AuthController } from './auth-controller.ts';

/** A sign-in for the account of another phone, beside the held session until it takes that session's place. */
export interface PendingPhoneSignIn {
  readonly phone: string;
  /** Runs the phone steps; it is not the application's own controller. */
  readonly auth: AuthController;
  /** The session that it would replace is still the held one. */
  readonly sourceCurrent: boolean;
  /** Takes the held session's place, if `valid` still says so; true when it did. */
  commit(valid: () => boolean): Promise<boolean>;
  cancel(): void;
}

import type { SecureStore } from '../../platform/platform.ts';
import { SecureText } from '../secure-text.ts';

/** Keeps one text. */
export type SessionStorage = Pick<SecureText, 'read' | 'write' | 'clear'>;

/** The record of the signed-in session. */
export class SecureSessionStorage extends SecureText {
  constructor(store: SecureStore) {
    super(store, 'zelvora.native-session');
  }
}

/** The journal of an account merge. */
export class SecureMergeStorage extends SecureText {
  constructor(store: SecureStore) {
    super(store, 'zelvora.pending-account-merge');
  }
}

/** A sign-in that goes on after the phone has been verified. */
export class SecureContinuationStorage extends SecureText {
  constructor(store: SecureStore) {
    super(store, 'zelvora.google-phone-continuation');
  }
}

/** Keeps the text in memory: for a session that has not been taken yet. */
export class PendingSessionStorage implements SessionStorage {
  private _text: string | undefined;

  async read(): Promise<string | undefined> {
    return this._text;
  }

  async write(text: string): Promise<void> {
    await Promise.resolve();
    this._text = text;
  }

  async clear(): Promise<void> {
    this._text = undefined;
  }
}

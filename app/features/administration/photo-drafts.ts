import type { AuthController } from '../sign-in/auth-controller.ts';
import type { PhotoDraft } from './photo-draft.ts';

const mostDrafts = 8;
const sessions = new WeakMap<AuthController, PhotoDrafts>();

/** The unsaved edits of one sign-in, by product, in memory only. The least recently used one is dropped first. */
export class PhotoDrafts {
  private readonly _identity: string;
  /** From the least to the most recently used one. */
  private readonly _drafts = new Map<string, PhotoDraft>();

  private constructor(identity: string) {
    this._identity = identity;
  }

  /** Another sign-in begins without drafts, and those of the former one are gone. */
  static of(auth: AuthController, identity: string): PhotoDrafts {
    let drafts = sessions.get(auth);
    if (drafts?._identity !== identity) sessions.set(auth, (drafts = new PhotoDrafts(identity)));
    return drafts;
  }

  get(ownerKey: string): PhotoDraft | undefined {
    return this._drafts.get(ownerKey);
  }

  /** Keeps a draft as long as it differs from the shop. */
  remember(ownerKey: string, draft: PhotoDraft): void {
    this._drafts.delete(ownerKey);
    if (!draft.dirty) return;
    const [oldest] = this._drafts.keys();
    if (this._drafts.size >= mostDrafts && oldest !== undefined) this._drafts.delete(oldest);
    this._drafts.set(ownerKey, draft);
  }
}

import { AuthFailure } from './session/auth-failure.ts';

/** By these the shop says that it has read the change and does not take it; others speak of the account or the moment. */
const refusing = [400, 413, 422];

/** The shop will never take this change, however often it comes. */
export class RefusedChange extends Error {
  override readonly name = 'RefusedChange';
  /** In the shop's own words; empty when it gives none. */
  readonly reason: string;

  constructor(reason: string) {
    super(reason);
    this.reason = reason;
  }

  /** What a write failed with, if that is for good. */
  static of(error: unknown): RefusedChange | undefined {
    if (!(error instanceof AuthFailure) || !refusing.includes(error.status)) return undefined;
    const { message } = error.body;
    return new RefusedChange(typeof message === 'string' ? message : '');
  }
}

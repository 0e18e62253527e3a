import type { ContentSignalRejection } from './content-signal-answers.ts';

/** An exchange about missing content came to nothing; `code` says why. */
export class ContentDemandFailure extends Error {
  override readonly name = 'ContentDemandFailure';
  readonly code: string;
  readonly status: number | undefined;
  /** In milliseconds: how long the shop asks to wait. */
  readonly retryAfter: number | undefined;
  /** The shop refuses the signal for good. */
  readonly rejection: ContentSignalRejection | undefined;

  constructor(
    code: string,
    status?: number,
    more: { retryAfter?: number | undefined; rejection?: ContentSignalRejection } = {},
  ) {
    super(code);
    this.code = code;
    this.status = status;
    this.retryAfter = more.retryAfter;
    this.rejection = more.rejection;
  }

  override toString(): string {
    return `ContentDemandFailure(${this.code}, status: ${this.status ?? null})`;
  }
}

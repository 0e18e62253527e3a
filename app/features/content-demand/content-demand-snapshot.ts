import type { ContentQuality } from './content-quality.ts';
import type { ContentSignalRejection } from './content-signal-answers.ts';

/** How it stands with a shopper's request for missing content. */
export type ZvContentFeedbackStatus =
  'idle' | 'sending' | 'offline' | 'pending' | 'uncertain' | 'admitted' | 'error';

/** What a product page shows of missing content and of the request for it. */
export interface ContentDemandSnapshot {
  readonly status: ZvContentFeedbackStatus;
  /** The judgement that the page has shown last. */
  readonly quality: ContentQuality | undefined;
  /** The names of what is missing. */
  readonly subjects: readonly string[];
  /** There is a request, under way or answered. */
  readonly hasIntent: boolean;
  readonly message: string | undefined;
  /** The shop's answer, when it has refused the last request for good. */
  readonly rejection: ContentSignalRejection | undefined;
  readonly uniqueRequestCount: number | undefined;
  readonly canRequestAgain: boolean;
}

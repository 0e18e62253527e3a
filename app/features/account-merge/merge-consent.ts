import type { MergeReviewModel } from './merge-review-model.ts';

/** Whether what the shopper has agreed to is still what the page shows. */
export function keepsConsent(before: MergeReviewModel, now: MergeReviewModel): boolean {
  return (
    before.reviewKey === now.reviewKey &&
    (now.googleProven || !before.googleProven) &&
    (now.phoneProven || !before.phoneProven) &&
    (now.phase === 'review' || before.phase !== 'review')
  );
}

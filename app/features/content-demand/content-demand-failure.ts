import { StrictFailure } from '../../data/strict-service.ts';
import type { ContentSignalRejection } from './content-signal-answers.ts';

/** An exchange about missing content came to nothing. */
export class ContentDemandFailure extends StrictFailure<ContentSignalRejection> {
  override readonly name = 'ContentDemandFailure';
}

import { AuthFailure } from '../../data/session/auth-failure.ts';
import { toldMessage } from '../../data/told-message.ts';

/** What the shopper is told when something about addresses has failed. */
export function addressFailureMessage(error: unknown): string {
  return toldMessage(error, 'ارتباط با فروشگاه برقرار نشد. دوباره تلاش کنید.');
}

/** The shop has refused a write, and said so in its receipt: most often because the writer had not seen the newest. */
export function isRefusedWrite(error: unknown): boolean {
  return error instanceof AuthFailure && error.body.operation_status === 'rejected';
}

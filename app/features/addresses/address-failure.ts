import { errorMessage } from '../../data/error-message.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';

/** Error message for a failure about addresses. */
export function addressFailureMessage(error: unknown): string {
  return errorMessage(error, 'ارتباط با فروشگاه برقرار نشد. دوباره تلاش کنید.');
}

/** The receipt says that the shop has refused the write, most often because its base revision was out of date. */
export function isRefusedWrite(error: unknown): error is AuthFailure {
  return error instanceof AuthFailure && error.body.operation_status === 'rejected';
}

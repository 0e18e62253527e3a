import { fitsHeader } from '../../base/fits-header.ts';
import { parseInstant } from '../../base/instant.ts';
import { intValue, type JsonObject, objectMap, textForm } from '../../base/json.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import type { Session } from '../../data/session/session-record.ts';
import type { MergeIntent } from './merge-journal.ts';

/** The session from which the merge was begun; the new one must be another. */
interface SourceSession {
  readonly sourceToken: string | undefined;
  readonly sourceSessionId: string;
}

const sessionMembers = [
  'operation_id',
  'status',
  'operation_status',
  'merge',
  'access_token',
  'session_id',
  'expires_at',
];
const identityMembers = ['phone_verified', 'google_linked', 'requires_phone_verification'];

/** Refuses a receipt that speaks of another merge. Where no session is handed over, the profile may be empty. */
export function checkReceiptOwner(
  receipt: JsonObject,
  intent: MergeIntent,
  mayLackProfile = receipt.requires_target_login === true,
): void {
  const merge = objectMap(receipt.merge);
  const profile = objectMap(receipt.profile);
  const isOwnProfile =
    intValue(profile.id) === intent.targetUserId || (mayLackProfile && Object.keys(profile).length === 0);
  const valid =
    receipt.operation_id === intent.operationId &&
    receipt.status === 'merged' &&
    (receipt.operation_status ?? 'accepted') === 'accepted' &&
    merge.source_user_id === intent.sourceUserId &&
    merge.target_user_id === intent.targetUserId &&
    isOwnProfile;
  if (!valid) throw new AuthFailure(502, 'مالک نتیجه درخواست معتبر نیست.');
}

/** The session of the remaining account that a receipt hands over; refuses one that can't be used. */
export function readHandedSession(
  receipt: JsonObject,
  intent: MergeIntent & SourceSession,
  now: number,
): Session {
  checkReceiptOwner(receipt, intent, false);
  const { access_token: accessToken, session_id: sessionId } = receipt;
  const expiresAt = parseInstant(textForm(receipt.expires_at));
  if (expiresAt !== undefined && expiresAt <= now) {
    throw new AuthFailure(401, 'اعتبار نشست پایان یافت؛ برای تکمیل بازیابی دوباره وارد شوید.');
  }
  const isNew = (value: unknown, longest: number, former: string | undefined): value is string =>
    typeof value === 'string' && value.length >= 1 && value.length <= longest && value !== former;
  if (
    !isNew(accessToken, 16_384, intent.sourceToken) ||
    !fitsHeader(accessToken) ||
    !isNew(sessionId, 128, intent.sourceSessionId) ||
    expiresAt === undefined
  ) {
    throw new AuthFailure(502, 'نشست حساب یکپارچه‌شده معتبر نیست.');
  }
  return { accessToken, sessionId, expiresAt, profile: objectMap(receipt.profile) };
}

/** What the journal keeps of a receipt: enough to take its session later. */
export function compactReceipt(receipt: JsonObject, targetUserId: number): JsonObject {
  const identity = objectMap(objectMap(receipt.profile).identity);
  const pick = (from: JsonObject, names: readonly string[]): JsonObject =>
    Object.fromEntries(names.flatMap((name) => (name in from ? [[name, from[name] ?? null]] : [])));
  const flags = identityMembers.filter((name) => typeof identity[name] === 'boolean');
  return {
    ...pick(receipt, sessionMembers),
    profile: { id: targetUserId, identity: pick(identity, flags) },
  };
}

/** The shop says that it has refused this very operation, and that nothing of it has happened. */
export function isRejection(answer: JsonObject, operationId: string): boolean {
  return (
    answer.operation_id === operationId &&
    answer.operation_status === 'rejected' &&
    answer.status !== 'merged' &&
    (answer.access_token ?? null) === null &&
    (answer.merge ?? null) === null
  );
}

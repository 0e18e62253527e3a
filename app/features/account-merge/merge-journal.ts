import { FormatError } from '../../base/errors.ts';
import { parseInstant } from '../../base/instant.ts';
import { isInteger, isJsonObject, type JsonObject, objectMap, textForm } from '../../base/json.ts';
import { sameJson } from '../../base/same-json.ts';
import { isUuid } from '../../base/uuid.ts';
import type { AccountMergeStatus } from '../../data/session/account-merges.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';

/** The only way in which accounts are merged; sent and stored as it stands. */
export const mergeChoices = { cart: 'combine', addresses: 'keep_target_fill_empty' } as const;

/** What the shopper has agreed to. */
export interface MergeIntent {
  readonly operationId: string;
  readonly planId: string;
  readonly revision: string;
  readonly sourceUserId: number;
  readonly targetUserId: number;
}

/** What the journal holds of a merge. Instants are milliseconds since 1970. */
export interface MergeRecord extends MergeIntent {
  readonly sourceSessionId: string;
  /** By the phone's own clock: a restart judges it before the shop can be asked. */
  readonly recoveryUntil: number;
  readonly status: AccountMergeStatus;
  readonly abandoned: boolean;
  readonly sourceMerged: boolean;
  readonly submitted: boolean;
  readonly sourceToken: string | undefined;
  readonly receipt: JsonObject | undefined;
}

const statuses: readonly AccountMergeStatus[] = [
  'prepared',
  'uncertain',
  'completed',
  'requiresLogin',
  'rejected',
];
const longestJournal = 131_072;
/** The right to read an outcome lasts 900 s; a minute more for a clock that was corrected. */
const longestRecovery = 960_000;

export function isFinal(status: AccountMergeStatus): boolean {
  return status === 'completed' || status === 'rejected';
}

/** Validates a merge before it is recorded or sent. */
export function checkIntent(intent: MergeIntent, choices: unknown = mergeChoices): void {
  const { operationId, planId, revision, sourceUserId, targetUserId } = intent;
  const valid =
    isUuid(operationId.toLowerCase()) &&
    /^[^\u0000-\u001f\u007f]{1,20000}$/.test(planId) &&
    /^[A-Za-z0-9_.:-]{1,256}$/.test(revision) &&
    sourceUserId > 0 &&
    targetUserId > 0 &&
    sourceUserId !== targetUserId &&
    sameJson(choices, mergeChoices);
  if (!valid) throw new AuthFailure(400, 'درخواست یکپارچه‌سازی معتبر نیست.');
}

export function writeMergeJournal(record: MergeRecord): string {
  return JSON.stringify({
    version: 1,
    operation_id: record.operationId,
    plan_id: record.planId,
    revision: record.revision,
    source_user_id: record.sourceUserId,
    target_user_id: record.targetUserId,
    choices: mergeChoices,
    source_session: record.sourceSessionId,
    recovery_until: localInstant(record.recoveryUntil),
    status: record.status,
    abandoned: record.abandoned,
    source_merged: record.sourceMerged,
    submitted: record.submitted,
    source_token: record.sourceToken,
    receipt: record.receipt,
  });
}

/** Reads the journal of an earlier run; fails when it can't be what that run has written. */
export function readMergeJournal(text: string, now: number): MergeRecord {
  if (text.length > longestJournal) throw new FormatError('The merge journal is too long');
  const record: unknown = JSON.parse(text);
  if (!isJsonObject(record) || record.version !== 1) throw new FormatError('Unknown merge journal');
  const intent = {
    operationId: readText(record.operation_id),
    planId: readText(record.plan_id),
    revision: readText(record.revision),
    sourceUserId: readId(record.source_user_id),
    targetUserId: readId(record.target_user_id),
  };
  checkIntent(intent, record.choices);
  const status = statuses.find((name) => name === record.status);
  const recoveryUntil = parseInstant(record.recovery_until);
  if (!status || recoveryUntil === undefined) throw new FormatError('Invalid merge journal');
  const sourceMerged = record.source_merged === true;
  return {
    ...intent,
    sourceSessionId: textForm(record.source_session),
    // The clock was set back since: what is left of the time is unknown, and must not last for years.
    recoveryUntil: recoveryUntil > now + longestRecovery ? 0 : recoveryUntil,
    status,
    abandoned: record.abandoned === true,
    sourceMerged,
    submitted: record.submitted === true || status === 'uncertain' || sourceMerged,
    sourceToken: typeof record.source_token === 'string' ? record.source_token : undefined,
    receipt: (record.receipt ?? undefined) === undefined ? undefined : objectMap(record.receipt),
  };
}

function readText(value: unknown): string {
  if (typeof value !== 'string') throw new FormatError('Invalid merge journal');
  return value;
}

function readId(value: unknown): number {
  if (!isInteger(value)) throw new FormatError('Invalid merge journal');
  return value;
}

/** The journal counts in the phone's own time, without a zone. */
function localInstant(milliseconds: number): string {
  const offset = new Date(milliseconds).getTimezoneOffset() * 60_000;
  return new Date(milliseconds - offset).toISOString().slice(0, -1);
}

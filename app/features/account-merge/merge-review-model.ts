import { FormatError } from '../../base/errors.ts';
import { parseInstant } from '../../base/instant.ts';
import {
  isInteger,
  isJsonObject,
  type JsonObject,
  type JsonValue,
  objectMap,
  textForm,
} from '../../base/json.ts';

export type MergePhase =
  'loading' | 'proofRequired' | 'review' | 'blocked' | 'committing' | 'uncertain' | 'completed';

export type MergeProof = 'google' | 'phone';

const recordKinds = ['cart_lines', 'orders', 'favorites', 'requests', 'tickets', 'drafts'] as const;
export type RecordKind = (typeof recordKinds)[number];
/** How many records of each kind an account has; nothing for a number that the shop did not give. */
export type RecordCounts = Readonly<Record<RecordKind, number | undefined>>;

type Fields = Omit<MergeReviewModel, 'recordsComplete' | 'reviewKey' | 'expired' | 'ready'>;

/** What the merge page shows, at one moment. */
export class MergeReviewModel {
  readonly phase: MergePhase;
  readonly planId: string | undefined = undefined;
  readonly revision: string | undefined = undefined;
  /** Milliseconds since 1970. */
  readonly expiresAt: number | undefined = undefined;
  readonly googleProven: boolean = false;
  readonly phoneProven: boolean = false;
  readonly phoneMasked: string | undefined = undefined;
  readonly emailMasked: string | undefined = undefined;
  readonly privilegedAccess: boolean = false;
  readonly sourceCounts: RecordCounts | undefined = undefined;
  readonly targetCounts: RecordCounts | undefined = undefined;
  /** Drafts of this device that will follow. */
  readonly stagedDrafts: number | undefined = undefined;
  readonly cartChoices: readonly string[] = [];
  readonly addressChoices: readonly string[] = [];
  readonly conflicts: readonly string[] = [];
  readonly blockers: readonly string[] = [];
  readonly message: string | undefined = undefined;
  readonly busy: boolean = false;
  readonly canRetry: boolean = false;
  readonly canRevise: boolean = false;
  readonly needsSignIn: boolean = false;
  /** A purchase that was begun and never ordered stands in the way. */
  readonly canDiscardCheckout: boolean = false;

  constructor(fields: Partial<Fields> & Pick<Fields, 'phase'>) {
    this.phase = fields.phase;
    Object.assign(this, fields);
  }

  /** Both count everything that the shopper is told of. */
  get recordsComplete(): boolean {
    return [this.sourceCounts, this.targetCounts].every((counts) =>
      recordKinds.every((kind) => (counts?.[kind] ?? -1) >= 0),
    );
  }

  /** Names the plan: another one asks for the shopper's consent anew. */
  get reviewKey(): string {
    return `${this.planId ?? ''}:${this.revision ?? ''}`;
  }

  expired(now: number): boolean {
    return this.expiresAt === undefined || this.expiresAt <= now;
  }

  /** The plan can be confirmed as it stands. */
  ready(now: number): boolean {
    return (
      this.phase === 'review' &&
      !this.busy &&
      this.googleProven &&
      this.phoneProven &&
      !this.expired(now) &&
      Boolean(this.planId) &&
      Boolean(this.revision) &&
      this.recordsComplete &&
      this.blockers.length === 0 &&
      this.conflicts.length === 0 &&
      this.cartChoices.includes('combine') &&
      this.addressChoices.includes('keep_target_fill_empty')
    );
  }
}

/** Refuses an answer that is no plan. */
export function checkMergePlan(plan: JsonObject): void {
  const isTextOrNone = (value: JsonValue | undefined) =>
    (value ?? null) === null || typeof value === 'string';
  const { status, required_proofs: proofs } = plan;
  const valid =
    (status === 'proof_required' || status === 'review_required' || status === 'blocked') &&
    Array.isArray(proofs) &&
    proofs.every((proof) => proof === 'google' || proof === 'phone') &&
    [plan.plan_id, plan.revision, plan.expires_at, plan.phone].every(isTextOrNone) &&
    isTextOrNone(objectMap(plan.survivor).phone_masked);
  if (!valid) throw new FormatError('Invalid merge plan');
}

/** The account that remains; refuses a plan that is not about the signed-in account. */
export function readMergeTarget(plan: JsonObject, sourceUserId: number): number {
  const { source_user_id: source, target_user_id: target, plan_id: id, revision } = plan;
  if (
    source !== sourceUserId ||
    !isInteger(target) ||
    target <= 0 ||
    target === source ||
    typeof id !== 'string' ||
    typeof revision !== 'string'
  ) {
    throw new FormatError('Invalid canonical merge owners');
  }
  return target;
}

/** Until when a proof holds, as milliseconds since 1970. */
export function provenUntil(plan: JsonObject, proof: MergeProof): number | undefined {
  return parseInstant(textForm(objectMap(plan.proof_until)[proof]));
}

/** What the page shows of a plan. Without a plan nothing is proven. */
export function describeMergePlan(plan: JsonObject, now: number): Partial<Fields> {
  const { required_proofs: missing, survivor, records, choices } = plan;
  const isProven = (proof: MergeProof) =>
    Array.isArray(missing) && !missing.includes(proof) && (provenUntil(plan, proof) ?? 0) > now;
  return {
    planId: readText(plan.plan_id),
    revision: readText(plan.revision),
    expiresAt: parseInstant(textForm(plan.expires_at)),
    googleProven: isProven('google'),
    phoneProven: isProven('phone'),
    phoneMasked: readText(objectMap(survivor).phone_masked),
    privilegedAccess: objectMap(survivor).has_privileged_access === true,
    sourceCounts: readCounts(objectMap(records).source),
    targetCounts: readCounts(objectMap(records).target),
    cartChoices: readLabels(objectMap(choices).cart),
    addressChoices: readLabels(objectMap(choices).addresses),
    conflicts: readLabels(plan.conflicts),
    blockers: readLabels(plan.blockers),
  };
}

function readText(value: JsonValue | undefined): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

function readCounts(value: JsonValue | undefined): RecordCounts | undefined {
  if (!isJsonObject(value)) return undefined;
  const read = (count: JsonValue | undefined) => (isInteger(count) && count >= 0 ? count : undefined);
  return Object.fromEntries(recordKinds.map((kind) => [kind, read(value[kind])])) as RecordCounts;
}

function readLabels(value: JsonValue | undefined): string[] {
  if (!Array.isArray(value)) return [];
  return value.map(
    (item) => readText(isJsonObject(item) ? item.message : item) ?? 'بررسی اطلاعات حساب لازم است.',
  );
}

import { sha256 } from '@noble/hashes/sha2.js';
import { FormatError } from '../../base/errors.ts';
import { hasKeys } from '../../base/has-keys.ts';
import type { JsonObject } from '../../base/json.ts';
import { hex } from '../../base/random.ts';
import { encodeUtf8, utf8Length } from '../../base/utf8.ts';
import { isUuid } from '../../base/uuid.ts';
import { isContentPlatform } from './content-platform.ts';
import { contentRevision, isProductId } from './content-quality.ts';
import { contentUtcTime } from './content-time.ts';

const kinds = ['request', 'visible_view', 'render_attempt'] as const;
export type ContentSignalKind = (typeof kinds)[number];

const outcomes = ['content_ready', 'content_gap', 'loading', 'transport_error', 'decode_error', 'unknown'];
const required = [
  'intent_id',
  'intent_created_at',
  'kind',
  'quality_revision',
  'platform',
  'outcome',
] as const;

/** What the shop is told: that content was asked for, or that a product was seen. It never changes. */
export type ContentSignalBody = Readonly<
  Record<Exclude<(typeof required)[number], 'kind'>, string> & {
    kind: ContentSignalKind;
    client_version?: string;
  }
>;

/** Names one signal. */
export function contentIntentId(value: unknown): value is string {
  return isUuid(value);
}

export function isContentClientVersion(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9][A-Za-z0-9._+-]{0,63}$/.test(value);
}

export function isContentSignalKind(value: unknown): value is ContentSignalKind {
  return kinds.some((kind) => kind === value);
}

/** A frozen copy of a body that holds all it must and nothing else. A `platform` that is given must be its own. */
export function validateContentSignalBody(
  productId: number,
  body: JsonObject | ContentSignalBody,
  { platform }: { platform?: string } = {},
): ContentSignalBody {
  const { client_version: version, ...others } = body;
  const isSound =
    isProductId(productId) &&
    hasKeys(others, required) &&
    contentIntentId(body.intent_id) &&
    isContentSignalKind(body.kind) &&
    outcomes.some((outcome) => outcome === body.outcome) &&
    contentRevision(body.quality_revision) &&
    isContentPlatform(body.platform) &&
    (platform === undefined || body.platform === platform) &&
    (body.kind !== 'request' || body.outcome === 'content_gap') &&
    (!('client_version' in body) || isContentClientVersion(version));
  if (!isSound) throw new FormatError('Invalid immutable content intent');
  contentUtcTime(body.intent_created_at);
  const copy = Object.freeze({ ...body }) as ContentSignalBody;
  if (utf8Length(JSON.stringify(copy)) > 4096) throw new FormatError('Content intent exceeded its bounds');
  return copy;
}

/** Stands for a signal's whole content and its product; the order in which the content was written does not count. */
export function contentSignalPayloadHash(productId: number, body: JsonObject | ContentSignalBody): string {
  const content = { ...validateContentSignalBody(productId, body), product_id: productId };
  const inOrder = Object.entries(content).sort(([a], [b]) => (a < b ? -1 : 1));
  return hex(sha256(encodeUtf8(JSON.stringify(Object.fromEntries(inOrder)))));
}

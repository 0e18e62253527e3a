import { isDigest } from '../../base/digest.ts';
import { FormatError } from '../../base/errors.ts';
import { isInteger, isJsonObject, type JsonObject, type JsonValue } from '../../base/json.ts';
import { contentUtcTime } from './content-time.ts';

const fieldStates = {
  present: 'present',
  missing: 'missing',
  unknown: 'unknown',
  not_applicable: 'notApplicable',
} as const;
export type ContentFieldState = (typeof fieldStates)[keyof typeof fieldStates];

/** The reasons that the shop may give for each state of a field. What stands nowhere here is invalid. */
const policy: Readonly<Record<string, Readonly<Record<string, readonly string[]>>>> = {
  image: {
    present: ['gallery_available'],
    missing: ['confirmed_none'],
    unknown: ['unavailable_projection'],
  },
  description: {
    present: ['authored_text'],
    missing: ['empty', 'title_only', 'placeholder'],
    unknown: ['unfetched'],
  },
  pinout: {
    present: ['normalized_pinout'],
    missing: ['required_unavailable'],
    unknown: ['applicability_unknown'],
    not_applicable: ['editorial_not_applicable'],
  },
  specifications: { unknown: ['completeness_policy_unclassified'] },
};
const assessed = ['image', 'description', 'pinout'];
/** What a product can lack and the shop can be asked for. */
export const contentSubjects: readonly string[] = assessed.map((field) => `missing_${field}`);

/** The name of one state of a product's content: 64 lower-case hexadecimal digits. */
export function contentRevision(value: unknown): value is string {
  return isDigest(value);
}

/** How it stands with one part of a product's content. */
export class ContentFieldQuality {
  readonly state: ContentFieldState;
  /** Only for a pinout that is there: the product that it belongs to, and its version. */
  readonly sourceProductId: number | undefined;
  readonly revision: string | undefined;

  private constructor(state: ContentFieldState, source?: { productId: number; revision: string }) {
    this.state = state;
    this.sourceProductId = source?.productId;
    this.revision = source?.revision;
  }

  static fromJson(json: JsonObject, field: string): ContentFieldQuality {
    const { state: stateName, reason, source_product_id: productId, revision, ...others } = json;
    const states = Object.hasOwn(policy, field) ? policy[field] : undefined;
    const isKnown =
      typeof stateName === 'string' &&
      typeof reason === 'string' &&
      states !== undefined &&
      Object.hasOwn(states, stateName) &&
      states[stateName]?.includes(reason);
    if (!isKnown) throw new FormatError('Invalid content field');
    const state = fieldStates[stateName as keyof typeof fieldStates];
    const hasSource = 'source_product_id' in json || 'revision' in json;
    if (field === 'pinout' && state === 'present' && Object.keys(others).length === 0) {
      const isNamed = typeof revision === 'string' && /^[A-Za-z0-9._:-]{1,128}$/.test(revision);
      if (isProductId(productId) && isNamed) return new ContentFieldQuality(state, { productId, revision });
    } else if (!hasSource && Object.keys(others).length === 0) {
      return new ContentFieldQuality(state);
    }
    throw new FormatError('Invalid content field metadata');
  }
}

/** The shop's own judgement of a product's content. One with a single fault is refused as a whole. */
export class ContentQuality {
  readonly productId: number;
  /** The product under which the shop looks for this one's content. */
  readonly researchParentId: number;
  readonly revision: string;
  /** Names this judgement when the shop is asked for content. */
  readonly snapshotToken: string;
  readonly fields: ReadonlyMap<string, ContentFieldQuality>;
  readonly outcome: 'content_gap' | 'unknown' | 'content_ready';
  /** What the shop can be asked for, such as "missing_image". */
  readonly missing: readonly string[];
  readonly validUntil: number;

  private constructor(json: JsonObject, productId: number) {
    const { research_parent_id: parent, revision, snapshot_token: token, missing } = json;
    const isKnown =
      isProductId(productId) &&
      json.policy_version === 1 &&
      json.product_id === productId &&
      isProductId(parent) &&
      contentRevision(revision) &&
      typeof json.requestable === 'boolean';
    if (!isKnown) throw new FormatError('Invalid content quality identity');
    this.productId = productId;
    this.researchParentId = parent;
    this.revision = revision;

    this.fields = readFields(json.fields);
    if (!isSetOf(json.assessed_fields, assessed) || json.assessed_fields.length !== assessed.length)
      throw new FormatError('Invalid content assessment scope');
    if (!isSetOf(missing, contentSubjects)) throw new FormatError('Invalid content quality reasons');
    this.missing = missing;

    const inState = (state: ContentFieldState) =>
      assessed.filter((field) => this.fields.get(field)?.state === state);
    const gaps = inState('missing');
    this.outcome =
      missing.length > 0 ? 'content_gap' : inState('unknown').length > 0 ? 'unknown' : 'content_ready';
    const isConsistent =
      gaps.length === missing.length &&
      gaps.every((field) => missing.includes(`missing_${field}`)) &&
      json.requestable === this.requestable &&
      json.outcome === this.outcome &&
      typeof token === 'string' &&
      token.length <= 8192 &&
      /^[A-Za-z0-9_-]+\.[a-f0-9]{64}$/.test(token);
    if (!isConsistent) throw new FormatError('Inconsistent content quality');
    this.snapshotToken = token;
    this.validUntil = contentUtcTime(json.valid_until);
  }

  static fromJson(json: JsonObject, productId: number): ContentQuality {
    return new ContentQuality(json, productId);
  }

  get requestable(): boolean {
    return this.missing.length > 0;
  }
}

function readFields(json: JsonValue | undefined): ReadonlyMap<string, ContentFieldQuality> {
  if (!isJsonObject(json)) throw new FormatError('Invalid content object');
  const names = Object.keys(json);
  const isComplete =
    assessed.every((name) => names.includes(name)) && names.every((name) => Object.hasOwn(policy, name));
  if (!isComplete) throw new FormatError('Invalid content quality fields');
  return new Map(
    Object.entries(json).map(([name, field]) => {
      if (!isJsonObject(field)) throw new FormatError('Invalid content object');
      return [name, ContentFieldQuality.fromJson(field, name)];
    }),
  );
}

/** A list of some of these texts, none of them twice. */
export function isSetOf(value: JsonValue | undefined, allowed: readonly string[]): value is string[] {
  return (
    Array.isArray(value) &&
    new Set(value).size === value.length &&
    value.every((item) => typeof item === 'string' && allowed.includes(item))
  );
}

export function isProductId(value: unknown): value is number {
  return isInteger(value) && value >= 1;
}

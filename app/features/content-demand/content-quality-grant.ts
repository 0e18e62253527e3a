import { FormatError } from '../../base/errors.ts';
import { isInteger, isJsonObject, type JsonObject, type JsonValue } from '../../base/json.ts';
import { ContentQuality } from './content-quality.ts';
import { contentUtcTime } from './content-time.ts';

const longestLife = 900_000;

/** Token that allows one signal for some minutes. It goes back to the shop word for word. */
export class ContentProof {
  readonly token: string;
  readonly expiresAt: number;
  /** The shop's clock when it gave the proof. */
  readonly serverTime: number;

  private constructor(token: string, expiresAt: number, serverTime: number) {
    this.token = token;
    this.expiresAt = expiresAt;
    this.serverTime = serverTime;
  }

  static fromJson({ token, expires_at: end, server_time: now }: JsonObject): ContentProof {
    const expiresAt = contentUtcTime(end);
    const serverTime = contentUtcTime(now);
    const isSound =
      typeof token === 'string' &&
      /^[\x21-\x7e]{1,8192}$/.test(token) &&
      expiresAt > serverTime &&
      expiresAt - serverTime <= longestLife;
    if (!isSound) throw new FormatError('Invalid content admission proof');
    return new ContentProof(token, expiresAt, serverTime);
  }
}

/** The shop's present judgement of a product, with the right to answer it. */
export class ContentQualityGrant {
  readonly quality: ContentQuality;
  readonly proof: ContentProof;
  /** How many have asked for this product's content. */
  readonly uniqueRequestCount: number | undefined;

  private constructor(quality: ContentQuality, proof: ContentProof, count: number | undefined) {
    this.quality = quality;
    this.proof = proof;
    this.uniqueRequestCount = count;
  }

  static fromJson(json: JsonObject, productId: number): ContentQualityGrant {
    if (json.schema_version !== 1) throw new FormatError('Invalid content grant schema');
    const quality = ContentQuality.fromJson(contentObject(json.content_quality), productId);
    const proof = ContentProof.fromJson(contentObject(json.proof));
    return new ContentQualityGrant(quality, proof, requestCount(json.unique_request_count));
  }
}

export function contentObject(value: JsonValue | undefined): JsonObject {
  if (!isJsonObject(value)) throw new FormatError('Invalid content object');
  return value;
}

/** Anything but a count is no count, not a fault. */
export function requestCount(value: JsonValue | undefined): number | undefined {
  return isInteger(value) && value >= 0 ? value : undefined;
}

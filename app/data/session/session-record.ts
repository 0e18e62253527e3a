import { instantText, parseInstant } from '../../base/instant.ts';
import { isJsonObject, type JsonObject, type JsonValue, objectMap, textForm } from '../../base/json.ts';
import { requestUuid } from '../../base/uuid.ts';

/** A session as the shop gives it out. Instants are milliseconds since 1970. */
export interface Session {
  readonly accessToken: string;
  readonly expiresAt: number;
  readonly sessionId: string;
  readonly profile: JsonObject;
}

/** What the store held about the session of the last run. */
export interface SessionRecord {
  /** The session was signed out during this merge, which is not settled yet. */
  readonly signedOutMergeOperation: string | undefined;
  readonly accessToken: string | undefined;
  readonly expiresAt: number | undefined;
  readonly sessionId: string | undefined;
  readonly profile: JsonObject;
  readonly messenger: boolean;
  readonly restriction: JsonValue | undefined;
  readonly orders: ReadonlyMap<string, JsonObject>;
}

/** The members that every stored record has. */
export function sessionMembers(session: Partial<Session>): JsonObject {
  return {
    access_token: session.accessToken ?? null,
    expires_at: session.expiresAt === undefined ? null : instantText(session.expiresAt),
    session_id: session.sessionId ?? null,
    profile: session.profile ?? {},
  };
}

/** Reads the stored text; fails when it is no JSON or its token is no text. */
export function readSessionRecord(text: string): SessionRecord {
  const record = objectMap(JSON.parse(text));
  const token = record.access_token ?? undefined;
  if (token !== undefined && typeof token !== 'string') throw new TypeError('The stored token is no text');
  const operation = record.signed_out_merge_operation;
  return {
    signedOutMergeOperation: typeof operation === 'string' ? operation : undefined,
    accessToken: token,
    expiresAt: parseInstant(textForm(record.expires_at)),
    sessionId: token === undefined ? undefined : nativeSessionId(record.session_id),
    profile: objectMap(record.profile),
    messenger: record.messenger_session === true,
    restriction: record.account_restriction,
    orders: new Map(
      Object.entries(objectMap(record.orders)).map(([page, answer]) => [
        page,
        isJsonObject(answer) ? answer : {},
      ]),
    ),
  };
}

/** The id that the shop gave, or one of our own when it gave none. */
export function nativeSessionId(value: unknown): string {
  return textForm(value).trim() || `local-${requestUuid()}`;
}

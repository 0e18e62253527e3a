/*
 * Turns the journal of push registrations into one JSON text and back, and names the place where
 * it is stored. Reading is strict: a single bad entry rejects the whole text, so that no
 * registration is dropped unnoticed.
 */
import { FormatError } from '../../base/errors.ts';
import { instantText, parseInstant } from '../../base/instant.ts';
import { isJsonObject, type JsonValue, parseJson } from '../../base/json.ts';
import { SecureText } from '../../data/secure-text.ts';
import type { SecureStore } from '../../platform/platform.ts';

/** One registration at the shop. It is kept until the shop has ended it or it has run out. */
export interface PushRegistration {
  readonly id: string;
  readonly session: string;
  /** The installation that hears. */
  readonly target: string;
  /**
   * Compared with the clock as a number, but stored as instant text.
   */
  readonly expiry: number;
  /** The shop must end it. */
  retired: boolean;
}

/**
 * Holds for reading and for adding: with 8 entries in the journal, registrationOf throws instead
 * of adding a ninth.
 */
export const mostRegistrations = 8;
const longestText = 16_384;

/** Where the registrations of this device are kept, as one text. */
export type PushRegistrationStore = Pick<SecureText, 'read' | 'write'>;

export class SecurePushRegistrationStore extends SecureText {
  constructor(store: SecureStore) {
    super(store, 'zelvora.optional-push-operations');
  }
}

export function isInstallationId(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9_-]{16,128}$/.test(value);
}

export function readRegistrations(text: string): PushRegistration[] {
  // A text that is too long is not parsed at all; undefined then fails the array check and gives
  // the same error as any other bad journal.
  const entries = text.length <= longestText ? parseJson(text) : undefined;
  if (!Array.isArray(entries) || entries.length > mostRegistrations)
    throw new FormatError('Invalid push journal');
  return entries.map(readRegistration);
}

export function writeRegistrations(registrations: readonly PushRegistration[]): string {
  return JSON.stringify(
    registrations.map(({ id, session, target, expiry, retired }) => ({
      id,
      session,
      target,
      expiry: instantText(expiry),
      retired,
    })),
  );
}

function readRegistration(entry: JsonValue): PushRegistration {
  // Anything but an object becomes an empty one, so its fields are undefined and fail the checks
  // below.
  const { id, session, target, expiry: end, retired } = isJsonObject(entry) ? entry : {};
  const expiry = parseInstant(end);
  const isWhole =
    typeof id === 'string' &&
    /^[0-9a-f-]{36}$/.test(id) &&
    typeof session === 'string' &&
    session.length <= 128 &&
    isInstallationId(target) &&
    typeof retired === 'boolean';
  if (!isWhole || expiry === undefined) throw new FormatError('Invalid push journal');
  return { id, session, target, expiry, retired };
}

import type { JsonValue } from '../../base/json.ts';

/** Merge conflict: a field that was changed here and in the account, to different values. */
export interface AddressDraftConflict {
  readonly field: string;
  /** Null when the field was removed. */
  readonly mine: JsonValue;
  readonly server: JsonValue;
}

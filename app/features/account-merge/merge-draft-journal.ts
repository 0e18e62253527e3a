import { FormatError } from '../../base/errors.ts';
import { isJsonObject, type JsonObject, parseJson } from '../../base/json.ts';
import { sameJson } from '../../base/same-json.ts';
import { draftKind, targetKey } from './draft-keys.ts';

/** Between which accounts, and under which id, drafts are moved. */
export interface DraftMove {
  readonly operationId: string;
  readonly source: number;
  readonly target: number;
}

/** One draft that goes to the remaining account. */
export interface CopyIntent {
  readonly sourceKey: string;
  readonly targetKey: string;
  /** The source's text when the copy was planned. */
  readonly original: string;
  /** What lay under the target's key; nothing when the key was free. */
  readonly before: string | undefined;
  readonly after: string;
}

/** The write-ahead journal of the copies, with the drafts that both accounts had when it was written. */
export interface MergeDraftJournal {
  readonly copies: readonly CopyIntent[];
  readonly sourceInventory: JsonObject;
  readonly targetInventory: JsonObject;
}

export function mergeDraftJournalKey(operationId: string): string {
  if (!/^[a-fA-F0-9-]{36}$/.test(operationId)) throw new FormatError('Invalid merge operation');
  return `zelvora.merge-drafts.${operationId}`;
}

export function writeMergeDraftJournal(move: DraftMove, journal: MergeDraftJournal): string {
  return JSON.stringify({
    version: 1,
    operation_id: move.operationId,
    source: move.source,
    target: move.target,
    copies: journal.copies.map((copy) => ({
      source_key: copy.sourceKey,
      target_key: copy.targetKey,
      original: copy.original,
      before: copy.before ?? null,
      after: copy.after,
    })),
    source_inventory: journal.sourceInventory,
    target_inventory: journal.targetInventory,
  });
}

/** Reads the journal of this very move; fails for everything else. */
export function readMergeDraftJournal(text: string, move: DraftMove): MergeDraftJournal {
  const journal = parseJson(text);
  if (!isJsonObject(journal)) throw new FormatError('Invalid private draft');
  const { copies, source_inventory: sourceInventory, target_inventory: targetInventory } = journal;
  const isOwn =
    journal.version === 1 &&
    journal.operation_id === move.operationId &&
    journal.source === move.source &&
    journal.target === move.target;
  if (
    !isOwn ||
    !Array.isArray(copies) ||
    !copies.every(isJsonObject) ||
    !isJsonObject(sourceInventory) ||
    !isJsonObject(targetInventory)
  ) {
    throw new FormatError('Merge draft journal scope mismatch');
  }
  return { copies: copies.map((copy) => readCopy(copy, move)), sourceInventory, targetInventory };
}

/** The drafts are still those that the journal has listed. */
export function isInventory(drafts: ReadonlyMap<string, string>, inventory: JsonObject): boolean {
  return sameJson(Object.fromEntries(drafts), inventory);
}

function readCopy(copy: JsonObject, { source, target }: DraftMove): CopyIntent {
  const { source_key: sourceKey, target_key: goal, original, before, after } = copy;
  if (
    typeof sourceKey !== 'string' ||
    !draftKind(sourceKey, source) ||
    goal !== targetKey(sourceKey, source, target) ||
    typeof original !== 'string' ||
    typeof after !== 'string' ||
    (before !== null && typeof before !== 'string')
  ) {
    throw new FormatError('Invalid draft copy intent');
  }
  return { sourceKey, targetKey: goal, original, before: before ?? undefined, after };
}

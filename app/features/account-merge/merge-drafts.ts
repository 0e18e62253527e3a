import { FormatError } from '../../base/errors.ts';
import {
  isJsonObject,
  type JsonObject,
  objectMap,
  parseJson,
  parseObject,
  textForm,
} from '../../base/json.ts';
import type { SecureStore } from '../../platform/platform.ts';
import { checkoutJournalKey } from '../checkout/checkout-journal.ts';
import { copyDraft, type HasRequest } from './copy-draft.ts';
import { draftKind, draftsOf, requestFormKey, targetKey } from './draft-keys.ts';
import { MergeDraftFailure } from './merge-draft-failure.ts';
import {
  type CopyIntent,
  type DraftMove,
  isInventory,
  type MergeDraftJournal,
  mergeDraftJournalKey,
  readMergeDraftJournal,
  writeMergeDraftJournal,
} from './merge-draft-journal.ts';

/** The device's drafts, each under a key of its account. */
export type SecureMergeDraftVault = Pick<SecureStore, 'read' | 'readAll' | 'write'>;

/** Whether the values of a form say more than it holds when somebody has only looked at it. */
type IsFilled = (form: JsonObject, values: JsonObject) => boolean;

/**
 * Copies the drafts that only this device has into the account that remains. A write-ahead journal lets the copying
 * go on after a restart. Nothing is deleted, and no draft of the remaining account is overwritten unless it is empty.
 */
export class MergeDrafts {
  private readonly _vault: SecureMergeDraftVault;
  private readonly _isFilled: IsFilled;

  constructor(vault: SecureMergeDraftVault, isFilled: IsFilled) {
    this._vault = vault;
    this._isFilled = isFilled;
  }

  /** Writes the planned copies to the journal and returns their number. Fails with what must be finished first. */
  async stage(operationId: string, source: number, target: number): Promise<number> {
    if (!(source >= 1) || !(target >= 1) || source === target) throw new FormatError('Invalid merge owners');
    const move = { operationId, source, target };
    const key = mergeDraftJournalKey(operationId);
    const known = await this._vault.read(key);
    if (known !== undefined) {
      const { copies } = readMergeDraftJournal(known, move);
      await this.verify(operationId, source, target);
      return copies.length;
    }

    const entries = await this._vault.readAll();
    const ofSource = draftsOf(entries, source);
    const ofTarget = draftsOf(entries, target);
    const hasRequest = this._requestTest(entries);
    // The target's own unfinished business stops the merge too.
    for (const [draftKey, text] of ofTarget) copyText(hasRequest, draftKey, text, target);
    const copies = [...ofSource].flatMap(([sourceKey, original]) => {
      const after = copyText(hasRequest, sourceKey, original, source, target);
      if (after === undefined) return [];
      const goal = targetKey(sourceKey, source, target);
      const before = entries.get(goal);
      if (before !== undefined && copyText(hasRequest, goal, before, target) !== undefined) {
        throw new MergeDraftFailure(
          'هر دو حساب پیش‌نویس ذخیره‌شده دارند؛ ابتدا پیش‌نویس‌ها را تکمیل کنید تا چیزی جایگزین نشود.',
        );
      }
      return [{ sourceKey, targetKey: goal, original, before, after }];
    });
    const journal = writeMergeDraftJournal(move, {
      copies,
      sourceInventory: Object.fromEntries(ofSource),
      targetInventory: Object.fromEntries(ofTarget),
    });
    await this._write(key, journal, 'ذخیره امن پیش‌نویس‌ها انجام نشد. دوباره تلاش کنید.');
    return copies.length;
  }

  /** Makes sure, right before the accounts are merged, that nothing has changed since the staging. */
  async verify(operationId: string, source: number, target: number): Promise<void> {
    const { copies, sourceInventory, targetInventory } = await this._journal({ operationId, source, target });
    const entries = await this._vault.readAll();
    const isUntouched = (copy: CopyIntent) =>
      entries.get(copy.sourceKey) === copy.original && entries.get(copy.targetKey) === copy.before;
    const changed = 'پیش‌نویس‌ها تغییر کرده‌اند. وضعیت ادغام را دوباره بررسی کنید.';
    if (!isInventory(draftsOf(entries, source), sourceInventory)) throw new MergeDraftFailure(changed);
    if (!isInventory(draftsOf(entries, target), targetInventory)) {
      throw new MergeDraftFailure(
        'پیش‌نویس حساب شماره همراه تغییر کرده است. دوباره وضعیت ادغام را بررسی کنید.',
      );
    }
    if (!copies.every(isUntouched)) throw new MergeDraftFailure(changed);
  }

  /** Makes the copies once the accounts are merged. Idempotent: another run makes only those that are missing. */
  async apply(operationId: string, source: number, target: number): Promise<void> {
    const { copies, sourceInventory, targetInventory } = await this._journal({ operationId, source, target });
    const entries = await this._vault.readAll();
    if (!isInventory(draftsOf(entries, source), sourceInventory)) {
      throw new MergeDraftFailure(
        'پیش‌نویس تازه‌ای در حساب اصلی ذخیره شده است. نسخه‌های اصلی محفوظ‌اند و پیش از ادامه باید بررسی شوند.',
      );
    }
    const ofTarget = draftsOf(entries, target);
    for (const copy of copies) {
      if (ofTarget.get(copy.targetKey) !== copy.after) continue;
      if (copy.before === undefined) ofTarget.delete(copy.targetKey);
      else ofTarget.set(copy.targetKey, copy.before);
    }
    if (!isInventory(ofTarget, targetInventory)) {
      throw new MergeDraftFailure(
        'پیش‌نویس تازه‌ای در حساب شماره همراه ذخیره شده است. اطلاعات محفوظ‌اند و نیاز به بررسی دارند.',
      );
    }
    for (const copy of copies) await this._copy(copy);
  }

  /**
   * For accounts that are merged already: where `apply` refuses, since a draft was edited meanwhile, the drafts are
   * copied as they are now, each to a place that is still as it was. So no draft keeps the accounts closed.
   */
  async carryOver(operationId: string, source: number, target: number): Promise<void> {
    try {
      await this.apply(operationId, source, target);
    } catch (error) {
      if (error instanceof FormatError) return; // without a readable plan the drafts stay where they are
      if (!(error instanceof MergeDraftFailure)) throw error;
      await this._applyPresent({ operationId, source, target });
    }
  }

  /** Puts away a purchase that was never ordered, unless an order has been sent from it since. */
  async discardCheckout(owner: number): Promise<void> {
    const key = checkoutJournalKey(owner);
    const { operation = null } = parseObject(await this._vault.read(key));
    if (operation === null) await this._vault.write(key, '{}');
  }

  private async _copy(copy: CopyIntent): Promise<void> {
    const present = await this._vault.read(copy.targetKey);
    if (present === copy.after) return;
    if ((await this._vault.read(copy.sourceKey)) !== copy.original) {
      throw new MergeDraftFailure('پیش‌نویس اصلی تغییر کرده است. هر دو نسخه محفوظ‌اند و باید بررسی شوند.');
    }
    if (present !== copy.before) {
      throw new MergeDraftFailure('پیش‌نویس حساب تغییر کرده است؛ نسخه اصلی محفوظ است و نیاز به بررسی دارد.');
    }
    await this._write(copy.targetKey, copy.after, incomplete);
  }

  private async _applyPresent(move: DraftMove): Promise<void> {
    const { source, target } = move;
    const { copies, targetInventory } = await this._journal(move);
    const entries = await this._vault.readAll();
    const hasRequest = this._requestTest(entries);
    for (const [sourceKey, text] of draftsOf(entries, source)) {
      const goal = targetKey(sourceKey, source, target);
      const present = await this._vault.read(goal);
      const isAsBefore = present === targetInventory[goal];
      if (!isAsBefore || (present !== undefined && !isFree(hasRequest, goal, present, target))) continue;
      const planned = copies.find((copy) => copy.sourceKey === sourceKey && copy.original === text);
      const after = planned?.after ?? movableText(hasRequest, sourceKey, text, source, target);
      if (after !== undefined) await this._write(goal, after, incomplete);
    }
  }

  /** Whether a request draft holds a request is told by the forms that the phone remembers. */
  private _requestTest(entries: ReadonlyMap<string, string>): HasRequest {
    return (draft) => {
      const values = objectMap(draft.values);
      const form = parseJson(entries.get(requestFormKey(textForm(draft.form_type))) ?? '');
      return isJsonObject(form) ? this._isFilled(form, values) : Object.keys(values).length > 0;
    };
  }

  private async _journal(move: DraftMove): Promise<MergeDraftJournal> {
    const text = await this._vault.read(mergeDraftJournalKey(move.operationId));
    if (text === undefined) throw new FormatError('Missing merge draft journal');
    return readMergeDraftJournal(text, move);
  }

  private async _write(key: string, text: string, failure: string): Promise<void> {
    await this._vault.write(key, text);
    if ((await this._vault.read(key)) !== text) throw new MergeDraftFailure(failure);
  }
}

const incomplete = 'نگهداری پیش‌نویس‌ها کامل نشد. نتیجه ادغام را دوباره بررسی کنید.';

/** The text for the new owner. Nothing when there is nothing to move, as in a text that can't be read any more. */
function copyText(
  hasRequest: HasRequest,
  key: string,
  text: string,
  owner: number,
  newOwner = owner,
): string | undefined {
  const draft = parseJson(text);
  const kind = draftKind(key, owner);
  if (!isJsonObject(draft) || !kind) return undefined;
  const copy = copyDraft(kind, draft, { owner, newOwner, hasRequest });
  return copy && JSON.stringify(copy);
}

/** The same once the accounts are merged, when whatever is on its way to the shop stays where it is. */
function movableText(...draft: Parameters<typeof copyText>): string | undefined {
  try {
    return copyText(...draft);
  } catch {
    return undefined;
  }
}

/** Whether a draft may be replaced. */
function isFree(...draft: Parameters<typeof copyText>): boolean {
  try {
    return copyText(...draft) === undefined;
  } catch {
    return false;
  }
}

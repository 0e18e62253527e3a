import { FormatError } from '../../base/errors.ts';
import { isInteger, isJsonObject, type JsonObject, objectMap, textForm } from '../../base/json.ts';
import { AddressLocation } from './address-location.ts';
import { type AddressSnapshot, copyJson, locationKey, storedSnapshot } from './address-snapshot.ts';

/** Journal entry of a save whose outcome is not known yet. */
export class AddressDraftSave {
  readonly record: Readonly<JsonObject>;

  constructor(record: JsonObject) {
    this.record = copyJson(record);
  }

  /** Reads what an earlier run has left; fails when a part is missing. */
  static fromStored(record: JsonObject): AddressDraftSave {
    const { id, revision, changes, snapshot } = record;
    const isWhole =
      typeof id === 'string' && isInteger(revision) && isJsonObject(changes) && isJsonObject(snapshot);
    if (!isWhole) throw new FormatError('Invalid pending address save');
    storedSnapshot(snapshot);
    return new AddressDraftSave(record);
  }

  /** Known to this device alone. */
  get id(): string {
    return textForm(this.record.id);
  }

  /** The changed fields with their new values. */
  get changes(): JsonObject {
    return copyJson(objectMap(this.record.changes));
  }

  get locationChanged(): boolean {
    return this.record.location_changed === true;
  }

  get location(): AddressLocation | undefined {
    return AddressLocation.fromJson(this.snapshot[locationKey]);
  }

  /** The whole section as it was sent. */
  get snapshot(): AddressSnapshot {
    return copyJson(objectMap(this.record.snapshot));
  }
}

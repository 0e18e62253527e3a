import { type JsonObject, objectList } from '../../base/json.ts';
import { plainText } from '../../base/plain-text.ts';
import { RequestField } from '../requests/request-field.ts';

/** Schema of the form for messages: the shop names its fields, how long they may be, and the states of a ticket. */
export class MessageSchema {
  /** As the shop has sent it. */
  readonly json: JsonObject;
  readonly fields: readonly RequestField[];

  constructor(json: JsonObject = {}) {
    this.json = json;
    this.fields = objectList(json.fields).map((field) => new RequestField(field));
  }

  /** Why no new conversation can be opened. */
  get blocker(): string | undefined {
    const { blocker } = this.json;
    return typeof blocker === 'string' ? plainText(blocker) : undefined;
  }

  get canCreate(): boolean {
    return this.json.can_create === true;
  }

  /** Empty until the shop has told what it calls its states. */
  statusLabel(status: string): string {
    if (Object.keys(this.json).length === 0) return '';
    const known = objectList(this.json.statuses).find(({ value }) => value === status);
    return known ? plainText(known.label) : status;
  }
}

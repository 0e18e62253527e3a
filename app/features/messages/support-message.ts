import { parseInstant } from '../../base/instant.ts';
import { intValue, type JsonObject, objectList, textForm } from '../../base/json.ts';

/** A message of a conversation, parsed from the shop's JSON. What is missing there is empty. */
export class SupportMessage {
  /** The newer, the larger; 0 for the question with which a conversation began. */
  readonly id: number;
  readonly body: string;
  /** The shopper has written it, not the support. */
  readonly isMine: boolean;
  /** Milliseconds since 1970. */
  readonly createdAt: number | undefined;
  /** As the shop has sent it. */
  readonly json: JsonObject;

  constructor(json: JsonObject) {
    this.id = intValue(json.id);
    this.body = textForm(json.body);
    this.isMine = json.sender_role === 'customer';
    this.createdAt = parseInstant(json.created_at);
    this.json = json;
  }

  /** Those of a list that have a readable id. */
  static listOf(items: unknown): SupportMessage[] {
    return objectList(items)
      .map((item) => new SupportMessage(item))
      .filter(({ id }) => id > 0);
  }
}

import { type JsonObject, objectMap, parseObject, textForm } from '../../base/json.ts';
import { requestUuid } from '../../base/uuid.ts';

export type OperationKind = 'create' | 'reply' | 'close' | 'reopen';

/** Journal entry of one write: its idempotency key, its endpoint, and the payload exactly as it is sent. */
export type MessageOperation = Readonly<JsonObject>;

const endpointShape = /^\/account\/messages(?:\/[1-9][0-9]*\/(?:messages|close|reopen))?$/;

export function createOperation(
  kind: OperationKind,
  endpoint: string,
  content: Readonly<JsonObject> = {},
): MessageOperation {
  const id = requestUuid();
  const payload = parseObject(JSON.stringify({ ...content, operation_id: id }));
  return Object.freeze({ operation_id: id, endpoint, kind, payload, state: 'pending' });
}

/** The request of a journal entry; nothing when the entry is damaged, so that it can never lead to another endpoint. */
export function requestOf(
  operation: MessageOperation,
): { endpoint: string; payload: JsonObject } | undefined {
  const { endpoint, operation_id: id } = operation;
  const payload = objectMap(operation.payload);
  const isWhole = typeof endpoint === 'string' && endpointShape.test(endpoint) && payload.operation_id === id;
  return isWhole ? { endpoint, payload } : undefined;
}

/** The text of the message; empty where a conversation is only closed or reopened. */
export function wordsOf(operation: MessageOperation): string {
  return textForm(objectMap(operation.payload).body);
}

import { type JsonObject, objectMap, parseObject, textForm } from '../../base/json.ts';
import { requestUuid } from '../../base/uuid.ts';

export type OperationKind = 'create' | 'reply' | 'close' | 'reopen';

/** A write as the phone records it before it leaves: with its id, its way and exactly what is sent. */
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

/** Where the operation is sent and with what; nothing when its record leads elsewhere. */
export function requestOf(
  operation: MessageOperation,
): { endpoint: string; payload: JsonObject } | undefined {
  const { endpoint, operation_id: id } = operation;
  const payload = objectMap(operation.payload);
  const isWhole = typeof endpoint === 'string' && endpointShape.test(endpoint) && payload.operation_id === id;
  return isWhole ? { endpoint, payload } : undefined;
}

/** What the shopper has written; empty where only a conversation is closed or opened again. */
export function wordsOf(operation: MessageOperation): string {
  return textForm(objectMap(operation.payload).body);
}

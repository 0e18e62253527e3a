import { isFilledObject, isJsonObject, type JsonObject, objectList } from '../../base/json.ts';

/** One order as it is sent, under an idempotency key: however often it arrives, it counts once. */
export type OrderOperation = Readonly<JsonObject>;

/** Whether an answer says that this operation will never become an order. */
export function isRejection(operation: OrderOperation, answer: unknown): boolean {
  return (
    isJsonObject(answer) &&
    answer.operation_id === operation.operation_id &&
    answer.operation_status === 'rejected' &&
    !isFilledObject(answer.order)
  );
}

/** What is kept of a rejection. */
export function rejectionRecord({ operation_id: id }: OrderOperation, answer: JsonObject): OrderOperation {
  const { code, message, issues } = answer;
  return Object.freeze({
    operation_id: id ?? null,
    operation_status: 'rejected',
    ...(typeof code === 'string' && { code }),
    ...(typeof message === 'string' && { message }),
    ...(Array.isArray(issues) && { issues: objectList(issues) }),
  });
}

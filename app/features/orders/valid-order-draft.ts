/** Whether a text can be the token of an order that was begun in a messenger. */
export function validOrderDraft(token: string): boolean {
  return /^[A-Za-z0-9_-]{48}$/.test(token);
}

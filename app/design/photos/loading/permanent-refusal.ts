const statuses: readonly (number | undefined)[] = [400, 401, 403, 404, 410, 422];

/** A status that is not worth a retry by itself: asking again makes sense only when a person wants it. */
export function isPermanentRefusal(status: number | undefined): boolean {
  return statuses.includes(status);
}

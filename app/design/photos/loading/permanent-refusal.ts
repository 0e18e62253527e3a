const statuses: readonly (number | undefined)[] = [400, 401, 403, 404, 410, 422];

/** An answer of this status will not change by itself: asking again makes sense only when a person wants it. */
export function isPermanentRefusal(status: number | undefined): boolean {
  return statuses.includes(status);
}

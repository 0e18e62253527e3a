/** How screen readers hear of a progress from 0 to 1; without a label it is only to look at. */
export function progressRole(label: string | undefined, value: number | undefined) {
  if (label === undefined) return { 'aria-hidden': true } as const;
  return {
    role: 'progressbar',
    'aria-label': label,
    'aria-valuenow': value === undefined ? undefined : Math.round(Math.min(1, Math.max(0, value)) * 100),
  } as const;
}

/** Names a control that has no text of its own: `<button {...tooltip('بستن')}>`. */
export function tooltip(name: string): { 'aria-label': string; 'data-tooltip': string } {
  return { 'aria-label': name, 'data-tooltip': name };
}

/** Removes the secret key from the address bar, where others could read it. */
export function hideKey(): void {
  if (location.search.startsWith('?key='))
    history.replaceState(history.state, '', location.pathname + location.hash);
}

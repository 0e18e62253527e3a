/** The address that opened this window holds the key to it, which is not for everybody who looks at it. */
export function hideKey(): void {
  if (location.search.startsWith('?key='))
    history.replaceState(history.state, '', location.pathname + location.hash);
}

/** Constant-time comparison of secrets: its duration does not tell where the first difference lies. */
export function sameText(received: string, expected: string): boolean {
  if (received.length !== expected.length) return false;
  let difference = 0;
  for (let at = 0; at < expected.length; at++)
    difference |= received.charCodeAt(at) ^ expected.charCodeAt(at);
  return difference === 0;
}

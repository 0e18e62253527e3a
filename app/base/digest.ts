/** Whether it is a SHA-256 digest as the shop writes it, by which it names versions, pictures and stories too. */
export function isDigest(value: unknown): value is string {
  return typeof value === 'string' && /^[a-f0-9]{64}$/.test(value);
}

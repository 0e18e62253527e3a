/** What a phone shows that wants to receive a list: the number of the exchange, and how to seal for this phone alone. */
export function isPairingCode(text: string): boolean {
  return /^zvpair:[a-f0-9]{32}:[a-f0-9]{64}$/.test(text);
}

/** A sealed list, with the number of the exchange that it was sealed for. */
export function isEnvelope(text: string): boolean {
  return /^zvdata:[a-f0-9]{32}:[A-Za-z0-9_-]{40,1400}$/.test(text);
}

/** The number of the exchange that a pairing code or an envelope belongs to. */
export function exchangeIdOf(code: string): string {
  return code.slice(7, 39);
}

import { hmac } from '@noble/hashes/hmac.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { hex } from '../../base/random.ts';
import { encodeUtf8 } from '../../base/utf8.ts';

/** What both sides of a pairing put into their proofs. Applications of others know these words from `docs/pairing.md`. */
export const pairingWords = {
  /** Names the protocol. */
  label: 'zelvora-pairing-1',
  /** In the proof that the other application sends. */
  peer: 'peer',
  /** In the proof that this application sends. */
  application: 'application',
} as const;

/** Authentication code: proves that one side of this very conversation knows the key. */
export function pairingProof(key: string, role: string, applicationNonce: string, peerNonce: string): string {
  const message = [pairingWords.label, role, applicationNonce, peerNonce].join('\n');
  return hex(hmac(sha256, encodeUtf8(key), encodeUtf8(message)));
}

import type { Clock } from '../../app/base/clock.ts';

export type ProofKind = 'google' | 'phone';

export interface OwnershipProof {
  /** The Google address or the phone that was proved. */
  readonly subject: string;
  readonly until: number;
}

/** How long the shop believes that whoever is signed in has the account or the phone that she has just proved. */
const proofLife = 600_000;

/** Recent re-authentications by session: which Google account or phone its owner has proved to have. */
export class OwnershipProofs {
  private readonly _clock: Clock;
  private readonly _proofs = new Map<string, OwnershipProof>();

  constructor(clock: Clock) {
    this._clock = clock;
  }

  add(sessionId: string, kind: ProofKind, subject: string): void {
    this._proofs.set(`${kind} ${sessionId}`, { subject, until: this._clock.now() + proofLife });
  }

  /** The last proof, which may be over. */
  last(sessionId: string, kind: ProofKind): OwnershipProof | undefined {
    return this._proofs.get(`${kind} ${sessionId}`);
  }

  /** The proof that holds now. */
  held(sessionId: string, kind: ProofKind): OwnershipProof | undefined {
    const proof = this.last(sessionId, kind);
    return proof && proof.until > this._clock.now() ? proof : undefined;
  }
}

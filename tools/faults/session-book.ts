/** One session that the shop has given out, as its answers and its sign-outs travelled. */
interface Session {
  /** When the application heard of it last. */
  heardAt: number | undefined;
  /** A sign-out never reached the shop, or nobody knows. */
  signOutLost: boolean;
}

/** An application needs this long to store a session or to send its sign-out. */
const reactionTime = 100;

/** Keeps books of all sessions of a walk: which of them may be left open at the shop, and why. */
export class SessionBook {
  private readonly _sessions = new Map<string, Session>();

  /** An answer with a session has reached the application. */
  heard(id: string, now: number): void {
    this._of(id).heardAt = now;
  }

  signOutLost(id: string): void {
    this._of(id).signOutLost = true;
  }

  /** The application has ended, and what it had heard a moment ago went with it. */
  ended(now: number): void {
    for (const session of this._sessions.values()) {
      if (session.heardAt !== undefined && now - session.heardAt < reactionTime) session.heardAt = undefined;
    }
  }

  /** Nobody could have ended this session: its only answer or its sign-out was lost. */
  excuses(id: string): boolean {
    const { heardAt, signOutLost } = this._of(id);
    return heardAt === undefined || signOutLost;
  }

  private _of(id: string): Session {
    let session = this._sessions.get(id);
    if (!session) this._sessions.set(id, (session = { heardAt: undefined, signOutLost: false }));
    return session;
  }
}

export interface TextMessage {
  readonly phone: string;
  readonly text: string;
  /** The sign-in code in it. */
  readonly code: string;
  /** Written so that the phone may hand the code to the application by itself. */
  readonly readable: boolean;
}

/** Stand-in for a text message service: whoever started the shop listens, and hands the messages to the phone. */
export class TextMessages {
  /** The newest message to each phone. */
  readonly last = new Map<string, TextMessage>();
  private readonly _listeners = new Set<(message: TextMessage) => void>();

  send(message: TextMessage): void {
    this.last.set(message.phone, message);
    for (const listener of this._listeners) listener(message);
  }

  listen(listener: (message: TextMessage) => void): () => void {
    this._listeners.add(listener);
    return () => this._listeners.delete(listener);
  }
}

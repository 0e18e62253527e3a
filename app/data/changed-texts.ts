/** Hands texts on to a store, but none that it has already. */
export class ChangedTexts {
  private readonly _write: (key: string, text: string) => Promise<void>;
  /** What the store holds, as far as this run has written it. */
  private readonly _stored = new Map<string, string>();

  constructor(write: (key: string, text: string) => Promise<void>) {
    this._write = write;
  }

  async write(key: string, text: string): Promise<void> {
    if (this._stored.get(key) === text) return;
    this._stored.delete(key); // after a failure nobody knows which one is there
    await this._write(key, text);
    this._stored.set(key, text);
  }
}

/** Why a download ended, in words for the shopper. */
export class TransferFailure extends Error {
  override readonly name = 'TransferFailure';
  /** What lies on the disk can't be continued: the next attempt begins from the first byte. */
  readonly restartRequired: boolean;

  constructor(message: string, { restart = false } = {}) {
    super(message);
    this.restartRequired = restart;
  }
}

/** The shop refused a request, or answered with something that cannot be used. */
export class StoreException extends Error {
  override readonly name = 'StoreException';
  /** The HTTP status of the answer, or the one that describes an unusable answer best. */
  readonly statusCode: number;

  constructor(statusCode: number) {
    super(`Store request failed (${statusCode})`);
    this.statusCode = statusCode;
  }

  override toString(): string {
    return this.message;
  }
}

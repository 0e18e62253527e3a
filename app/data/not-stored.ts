/** Storage failure: a full phone could not write down what was to be sent, so it has not left. */
export class NotStored extends Error {
  constructor(cause: unknown) {
    super('ذخیره روی دستگاه انجام نشد. فضای خالی را بررسی کنید.', { cause });
  }

  /** For `catch`. */
  static readonly tell = (cause: unknown): never => {
    throw new NotStored(cause);
  };
}

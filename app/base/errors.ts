/** Something did not end in its time. */
export class TimeoutError extends Error {
  override readonly name = 'TimeoutError';
}

/** Data from outside that does not have the form it must have. */
export class FormatError extends Error {
  override readonly name = 'FormatError';
}

/** A value that an operation cannot take. */
export class ArgumentError extends Error {
  override readonly name = 'ArgumentError';
}

/** An operation that makes no sense in the present state. */
export class StateError extends Error {
  override readonly name = 'StateError';
}

/** The connection failed before an answer came: no network, no such name, refused, broken or ended by us. */
export class ConnectionError extends Error {
  override readonly name = 'ConnectionError';
  readonly url: string | undefined;
  /** True when our own side ended the request. */
  readonly aborted: boolean;

  constructor(message: string, options: { url?: string; aborted?: boolean } = {}) {
    super(message);
    this.url = options.url;
    this.aborted = options.aborted ?? false;
  }
}

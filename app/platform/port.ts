/*
 * Carries calls in both directions over one wire. An outgoing call gets a number and waits in
 * `_waiting` until an answer with that number settles it. An incoming call is looked up among the
 * served functions and answered with a value or a failure. Errors cross as plain data, written by
 * `failureOf` and rebuilt by `errorOf`. Answers are heard only after `serve`, and when the
 * connection ends, all waiting calls are rejected.
 */
import { deferred } from '../base/deferred.ts';
import { ConnectionError } from '../base/errors.ts';
import type { CallNames } from './contract.ts';
import { decodeFrame, encodeFrame } from './frame.ts';
import { DatabaseError, HostError, type HostValue, NoHandlerError } from './platform.ts';
import type { Frame, Wire } from './wire.ts';

/**
 * Each end counts its own calls, so one number can be in use in both directions at once. The key,
 * `call` or `answer`, tells the two apart.
 */
interface CallMessage {
  readonly call: number;
  readonly service: string;
  readonly name: string;
  readonly input?: unknown;
}

interface AnswerMessage {
  readonly answer: number;
  readonly value?: unknown;
  readonly failure?: Failure;
}

/**
 * `kind` decides which error class is built on the other side. A new kind needs its case in both
 * `failureOf` and `errorOf`.
 */
type Failure =
  | { readonly kind: 'host'; readonly code: string; readonly message: string; readonly details: HostValue }
  | { readonly kind: 'no-handler'; readonly channel: string; readonly method: string }
  | {
      readonly kind: 'connection';
      readonly message: string;
      readonly url?: string;
      readonly aborted: boolean;
    }
  | { readonly kind: 'database'; readonly code: string; readonly message: string };

interface Waiting {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

type Answerer = Readonly<Record<string, Readonly<Record<string, (input: unknown) => Promise<unknown>>>>>;

/**
 * Remote procedure calls between page and host, seen from one end. `remote` holds the other side's calls as typed
 * functions; each ends with its value or with the typed error that the other side threw.
 */
export class Port<Remote> {
  readonly remote: Remote;
  /** Ends when the connection does. */
  readonly closed: Promise<void>;
  private readonly _reportClosed: () => void;
  private readonly _wire: Wire;
  private readonly _waiting = new Map<number, Waiting>();
  private _calls = 0;
  private _open = true;

  constructor(wire: Wire, remoteNames: CallNames<Remote>) {
    this._wire = wire;
    this.remote = this._remoteCalls(remoteNames);
    const { promise, resolve } = deferred<void>();
    this.closed = promise;
    this._reportClosed = resolve;
  }

  /** Begins to answer and to hear answers. Only calls named in `names` can be reached. */
  serve<Local>(local: Local, names: CallNames<Local>): void {
    this._wire.listen({
      frame: (frame) => {
        if (!this._open) return; // sent before the other side knew
        const message = readMessage(frame);
        if (!message) {
          this.close(); // whoever sends such a thing does not speak this language
          return;
        }
        // An incoming call is not waited for, so several can be worked on together and their
        // answers leave in the order they finish.
        if ('answer' in message) this._settle(message);
        else void this._answer(message, local as Answerer, names as Readonly<Record<string, object>>);
      },
      closed: () => this._end(),
    });
  }

  close(): void {
    this._wire.close();
    this._end();
  }

  private _end(): void {
    // `close` and the wire's own `closed` may both lead here; only the first has an effect.
    if (!this._open) return;
    // From now on `_call` rejects at once, so the map cleared below stays empty.
    this._open = false;
    for (const waiting of this._waiting.values()) waiting.reject(new ConnectionError('The host is gone'));
    this._waiting.clear();
    this._reportClosed();
  }

  /**
   * Types are gone at run time, so the functions are built from the list of names. They do not
   * depend on `this` and can be passed on singly.
   */
  private _remoteCalls(names: CallNames<Remote>): Remote {
    const services = Object.entries<object>(names).map(([service, calls]) => [
      service,
      Object.fromEntries(
        Object.keys(calls).map((name) => [name, (input: unknown) => this._call(service, name, input)]),
      ),
    ]);
    return Object.fromEntries(services) as Remote;
  }

  private _call(service: string, name: string, input: unknown): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (!this._open) {
        reject(new ConnectionError('The host is gone'));
        return;
      }
      const call = ++this._calls;
      // Entered before sending, so that even an immediate answer finds its call.
      this._waiting.set(call, { resolve, reject });
      this._wire.send(encodeFrame({ call, service, name, input } satisfies CallMessage));
    });
  }

  private _settle(message: AnswerMessage): void {
    // An answer whose number nobody waits for is dropped without a word.
    const waiting = this._waiting.get(message.answer);
    this._waiting.delete(message.answer);
    // Success is the absence of a failure, so a call without a result resolves with undefined.
    if (message.failure) waiting?.reject(errorOf(message.failure));
    else waiting?.resolve(message.value);
  }

  private async _answer(
    message: CallMessage,
    local: Answerer,
    names: Readonly<Record<string, object>>,
  ): Promise<void> {
    const { call, service, name, input } = message;
    let frame: Frame;
    try {
      // Only own keys count; otherwise a name like `constructor` would be found on the object's
      // prototype.
      const calls = Object.hasOwn(names, service) ? names[service] : undefined;
      if (!calls || !Object.hasOwn(calls, name)) throw new NoHandlerError(service, name);
      const value = await local[service]?.[name]?.(input);
      // Encoded inside the `try`, so a value that cannot be encoded reaches the caller as a
      // failure too.
      frame = encodeFrame({ answer: call, value } satisfies AnswerMessage);
    } catch (error) {
      frame = encodeFrame({ answer: call, failure: failureOf(error) } satisfies AnswerMessage);
    }
    // The connection may have ended while the call was being worked on; then nobody waits for the
    // answer.
    if (this._open) this._wire.send(frame);
  }
}

/**
 * Gives undefined for a frame that cannot be decoded, on which `serve` closes the connection.
 */
function readMessage(frame: Frame): CallMessage | AnswerMessage | undefined {
  try {
    return decodeFrame(frame) as CallMessage | AnswerMessage;
  } catch {
    return undefined;
  }
}

function failureOf(error: unknown): Failure {
  if (error instanceof HostError) {
    return { kind: 'host', code: error.code, message: error.message, details: error.details };
  }
  if (error instanceof NoHandlerError) {
    return { kind: 'no-handler', channel: error.channel, method: error.method };
  }
  if (error instanceof ConnectionError) {
    const { message, url, aborted } = error;
    // A missing `url` is left out altogether, not sent as undefined.
    return { kind: 'connection', message, ...(url === undefined ? {} : { url }), aborted };
  }
  if (error instanceof DatabaseError) return { kind: 'database', code: error.code, message: error.message };
  // Any other error arrives as a `HostError`: a `TypeError` saying 'x' becomes code 'error' with
  // message 'x'. A thrown value that is no error arrives with an empty message.
  return { kind: 'host', code: 'error', message: error instanceof Error ? error.message : '', details: null };
}

function errorOf(failure: Failure): Error {
  switch (failure.kind) {
    case 'host':
      return new HostError(failure.code, failure.message, failure.details);
    case 'no-handler':
      return new NoHandlerError(failure.channel, failure.method);
    case 'connection':
      // The failure doubles as the options, since it carries `url` and `aborted` under the same
      // names.
      return new ConnectionError(failure.message, failure);
    case 'database':
      return new DatabaseError(failure.code, failure.message);
  }
}

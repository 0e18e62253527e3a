import type { Listenable } from '../base/change-notifier.ts';
import type { ArgumentOf, PageMethods, PhoneCall, PhoneEvents } from './phone-methods.ts';

/**
 * What the phone lends the page. Everything that reaches outside the page goes through here;
 * the application is given one `Platform` at start-up, tests make their own.
 */
export interface Platform {
  /** The shopper has opened the application by the notification of this event. */
  readonly awaitedNotice?: string | null;
  readonly channels: Channels;
  readonly http: HttpClient;
  readonly sockets: Sockets;
  readonly loopback: LoopbackServers;
  readonly files: Files;
  readonly preferences: Preferences;
  readonly secureStore: SecureStore;
  readonly databases: Databases;
  readonly device: Device;
  readonly webViews: WebViews;
  /** To be called when the application is whole: what the platform could do without until then comes now. */
  readonly settle?: () => void;
}

// Named channels

/** What a channel can carry: JSON values and bytes. */
export type HostValue =
  | null
  | boolean
  | number
  | string
  | Uint8Array
  | readonly HostValue[]
  | { readonly [key: string]: HostValue };

/** The host answered with an error of its own. Callers decide by `code`. */
export class HostError extends Error {
  override readonly name = 'HostError';
  readonly code: string;
  readonly details: HostValue;

  constructor(code: string, message = '', details: HostValue = null) {
    super(message);
    this.code = code;
    this.details = details;
  }
}

/** Nobody answers this channel or method. */
export class NoHandlerError extends Error {
  override readonly name = 'NoHandlerError';
  readonly channel: string;
  readonly method: string;

  constructor(channel: string, method: string) {
    super(`No handler for ${method} on ${channel}`);
    this.channel = channel;
    this.method = method;
  }
}

/** Answers the host's calls on a channel; throws a `NoHandlerError` for methods that it does not know. */
export type ChannelHandler<Channel extends keyof PageMethods> = (
  method: keyof PageMethods[Channel],
  argument: ArgumentOf<PageMethods[Channel][keyof PageMethods[Channel]]>,
) => Promise<HostValue> | HostValue;

/** The channels with all that they carry stand in `phone-methods.ts`. */
export interface Channels {
  /**
   * Asks for a method of a channel, with its argument if it takes one. Ends with a value, a `HostError` or a
   * `NoHandlerError`. Time limits are the caller's.
   */
  invoke(...call: PhoneCall): Promise<HostValue>;
  /** Returns the function that stops it. */
  handle<Channel extends keyof PageMethods>(channel: Channel, handler: ChannelHandler<Channel>): () => void;
  /** Hears an event channel of the host, from now on. Returns the function that stops it. */
  listen(channel: keyof PhoneEvents, listener: (event: HostValue) => void): () => void;
}

// HTTP

export interface HttpRequest {
  readonly method?: string;
  /** https only; the host finds the way. */
  readonly url: string;
  /**
   * Sent as given. Only where they name no "Accept-Encoding", the host asks for what it can unpack, and hands over the
   * plain body; with one, such as "identity", the body comes as it was sent.
   */
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: string | Uint8Array;
  readonly signal?: AbortSignal;
}

export interface HttpHead {
  readonly status: number;
  /** The reason phrase as the server wrote it. */
  readonly reason: string;
  /** Lower-case names; several headers of one name are joined with ", ". */
  readonly headers: ReadonlyMap<string, string>;
  /** Every header as it came, in order. */
  readonly headerList: readonly (readonly [string, string])[];
}

export interface HttpResponse extends HttpHead {
  /** The body in chunks, sent only as fast as they are taken. Leaving the loop early ends the transfer. */
  readonly body: AsyncIterable<Uint8Array>;
  /** Ends the transfer; the rest of the body is thrown away. */
  cancel(): void;
}

export interface HttpClient {
  /**
   * Gives the head as soon as it is there. Redirects are answers like any other. A failed connection
   * or an abort, before the head or in the middle of the body, is a `ConnectionError`.
   */
  send(request: HttpRequest): Promise<HttpResponse>;
  /**
   * The same with the body written straight to a file (absolute path); `progress` counts its bytes.
   * A partial answer (206) continues the file at `offset`, any other success replaces it, and the body
   * of a failure is thrown away. A body longer than `limit` is a `HostError` "too_long".
   */
  download(
    request: HttpRequest,
    path: string,
    options?: {
      offset?: number;
      limit?: number;
      progress?: (bytes: number) => void;
      /** Judges the head before the file is touched; when it fails, so does the download. */
      accept?: (head: HttpHead) => void | Promise<void>;
    },
  ): Promise<HttpHead & { readonly written: number }>;
  /** "host:port" for every connection of the application from now on, or none. */
  setProxy(proxy: string | null): Promise<void>;
}

// Websockets

export interface SocketRequest {
  readonly url: string;
  readonly protocols?: readonly string[];
  readonly headers?: Readonly<Record<string, string>>;
  /** Protocol pings at this distance; a peer that answers none is dropped. */
  readonly pingIntervalMs?: number;
  /** Of one message, unpacked. A longer one ends the connection while it comes in: nobody can fill the phone with it. */
  readonly mostBytes: number;
  /** Lets the server send its messages packed; otherwise no extension is offered. */
  readonly packed?: boolean;
  readonly signal?: AbortSignal;
}

export interface HostSocket {
  /** The subprotocol that the server chose, or the empty text. */
  readonly protocol: string;
  /** Messages in order; the loop ends when the connection does, and fails when it breaks. */
  readonly messages: AsyncIterable<string | Uint8Array>;
  /** How the server closed the connection, once it did. */
  readonly closeCode: number | undefined;
  send(message: string | Uint8Array): void;
  close(code?: number, reason?: string): void;
  /** Breaks the connection off without a farewell; may be called at any time. */
  abort(): void;
}

export interface Sockets {
  /** Ends when the handshake has; a refused one is a `ConnectionError`. */
  connect(request: SocketRequest): Promise<HostSocket>;
}

// Servers for other applications on the same phone

/** A request to a server of the page. Nothing is answered before the page has judged it. */
export interface LoopbackRequest {
  readonly remoteAddress: string;
  readonly method: string;
  /** What the request's first line asks for, nothing tidied. */
  readonly target: string;
  /** Every header as it came, in order. */
  readonly headerList: readonly (readonly [string, string])[];
  /** Answers with a bare 403. */
  refuse(): void;
  /**
   * Makes a websocket of the request, without subprotocol and compression. Fails when the other side has gone or
   * has not asked for one rightly. A message of more bytes than `mostBytes` ends it while it comes in, with code 1008.
   */
  upgrade(options: { mostBytes: number; pingIntervalMs?: number }): Promise<HostSocket>;
}

export interface LoopbackServer {
  readonly port: number;
  /** Ends every connection; a websocket that was just closed may still take its leave. */
  close(): Promise<void>;
}

export interface LoopbackServers {
  /** Listens on 127.0.0.1 alone, on a port that the system chooses. */
  listen(
    onRequest: (request: LoopbackRequest) => void,
    options?: {
      /** Connections that may wait to be taken up. */
      readonly backlog?: number;
      /** A connection that is silent for so long, before it is a websocket, is ended. */
      readonly idleTimeoutMs?: number;
    },
  ): Promise<LoopbackServer>;
}

// Files

export interface FileEntry {
  readonly name: string;
  readonly kind: 'file' | 'folder' | 'other';
  readonly bytes: number;
  readonly modifiedAt: number;
}

/** Lets a worker reach the files by itself (`worker-files.ts`); it may be sent to one as it is. */
export interface FilesDoor {
  readonly address: string;
  readonly token: string;
  readonly directories: Files['directories'];
}

/**
 * The application's own directories, and its installed package for reading. Paths are absolute; any other path is
 * refused by the host. Missing folders are made when something is written. Failures are a `HostError`: "not_found",
 * "no_space", "refused" or "failed".
 */
export interface Files {
  readonly directories: { readonly support: string; readonly cache: string; readonly temporary: string };
  /** Nothing where only the page can reach them. */
  readonly door?: FilesDoor | undefined;
  /** Length in bytes, or nothing when there is no such file. */
  length(path: string): Promise<number | undefined>;
  read(path: string, offset?: number, count?: number): Promise<Uint8Array>;
  /** Replaces the file in one step: readers see the old or the new one, never half. */
  write(path: string, bytes: Uint8Array): Promise<void>;
  append(path: string, bytes: Uint8Array): Promise<void>;
  truncate(path: string, length: number): Promise<void>;
  /** Returns when the file is safe on the disk. */
  flush(path: string): Promise<void>;
  rename(from: string, to: string): Promise<void>;
  /** Deletes a file or an empty folder; a missing one is no failure. */
  delete(path: string): Promise<void>;
  /** The entries of a folder (none when it is missing); links are not followed. */
  list(path: string): Promise<readonly FileEntry[]>;
  /** Lower-case hexadecimal digest. */
  sha256(path: string, signal?: AbortSignal): Promise<string>;
}

// Stores

/**
 * Small settings, all loaded before start-up and read at once. A value keeps its type: a getter of
 * another type gives nothing. Setters change what is read at once and answer whether it was stored.
 */
export interface Preferences {
  /** In the order in which the keys were first written. */
  keys(): readonly string[];
  has(key: string): boolean;
  getBool(key: string): boolean | undefined;
  getInt(key: string): number | undefined;
  getString(key: string): string | undefined;
  getStringList(key: string): readonly string[] | undefined;
  /** For a text that may have grown long: reading it at once would hold up the page. */
  loadString(key: string): Promise<string | undefined>;
  setBool(key: string, value: boolean): Promise<boolean>;
  setInt(key: string, value: number): Promise<boolean>;
  setString(key: string, value: string): Promise<boolean>;
  setStringList(key: string, value: readonly string[]): Promise<boolean>;
  remove(key: string): Promise<boolean>;
}

/** Texts encrypted at rest. */
export interface SecureStore {
  /** Nothing also when the text was encrypted with a key that is gone. */
  read(key: string): Promise<string | undefined>;
  /** Returns when the text is stored for good; fails otherwise. */
  write(key: string, value: string): Promise<void>;
  delete(key: string): Promise<void>;
  /** Everything, in the order of the keys. */
  readAll(): Promise<ReadonlyMap<string, string>>;
}

export type SqlValue = null | number | string | Uint8Array;
export type SqlRow = Readonly<Record<string, SqlValue>>;
export interface SqlStatement {
  readonly sql: string;
  readonly values?: readonly SqlValue[];
}

export interface SqlReader {
  /** Every row of a query. */
  all(sql: string, values?: readonly SqlValue[]): Promise<readonly SqlRow[]>;
}

export interface SqlTransaction extends SqlReader {
  /** Gives the number of changed rows. */
  run(sql: string, values?: readonly SqlValue[]): Promise<number>;
  /** Several statements in one message, in order. */
  batch(statements: readonly SqlStatement[]): Promise<void>;
}

export interface Database extends SqlTransaction {
  /** Takes the write lock at once; undone when `work` fails. One at a time for each connection. */
  transaction<T>(work: (transaction: SqlTransaction) => Promise<T>): Promise<T>;
  close(): Promise<void>;
}

/** SQLite refused or failed; `code` is its name of the failure, such as "SQLITE_BUSY". */
export class DatabaseError extends Error {
  override readonly name = 'DatabaseError';
  readonly code: string;

  constructor(code: string, message: string) {
    super(message);
    this.code = code;
  }
}

export interface Databases {
  /**
   * Opens a connection of its own to a file in the databases folder. The statements of `onOpen` run on
   * every opening; those of `onCreate` once, when the file's version is 0, which then becomes `version`.
   */
  open(
    name: string,
    options: { version: number; onOpen?: readonly string[]; onCreate: readonly string[] },
  ): Promise<Database>;
  delete(name: string): Promise<void>;
}

// The device itself

export type ApplicationState = 'resumed' | 'inactive' | 'hidden' | 'paused' | 'detached';

/** Display and accessibility settings of the phone. */
export interface DeviceSettings {
  readonly dark: boolean;
  readonly reducedMotion: boolean;
  readonly accessibleNavigation: boolean;
  readonly boldText: boolean;
  readonly highContrast: boolean;
  /** The size in which a text of `points` is shown; need not be linear. */
  readonly scaleText: (points: number) => number;
}

export interface SharedFile {
  readonly name: string;
  readonly mimeType: string;
  readonly bytes: Uint8Array;
}

/** Notifies when `state` or `settings` change; each is replaced as a whole. */
export interface Device extends Listenable {
  readonly state: ApplicationState;
  readonly settings: DeviceSettings;
  /** Who hears the system's back first; answers true when it was used up. The newest is asked first. */
  onBack(handler: () => boolean): () => void;
  /** Leaves the application. */
  close(): Promise<void>;
  /** Fails when the phone refuses. */
  copyText(text: string): Promise<void>;
  /** The text on the clipboard, or nothing. Fails when the phone refuses. */
  pasteText(): Promise<string | undefined>;
  /** Shows the share sheet; true when something was shared. */
  share(content: { text?: string; subject?: string; file?: SharedFile }): Promise<boolean>;
  /** Opens an address in another application; answers whether one took it. */
  openExternally(url: string): Promise<boolean>;
  haptic(strength: 'selection' | 'light' | 'medium' | 'heavy'): void;
  clickSound(): void;
}

// Web pages of others

export type WebViewEvent =
  /** A document has begun to come. After a redirect it is another than the one that was asked for. */
  | { readonly kind: 'started'; readonly url: string }
  | { readonly kind: 'finished'; readonly url: string }
  /** How far the document has come, from 0 to 100. */
  | { readonly kind: 'progress'; readonly percent: number }
  /** The document could not be loaded. What fails inside a document is no news. */
  | { readonly kind: 'failed' }
  /** A server could not prove whose it is: nothing was sent to it. */
  | { readonly kind: 'untrusted' };

export interface WebViewOptions {
  /** Whether the page's scripts run. */
  readonly scripts: boolean;
  /** Judges every document before it is loaded, whoever asks for it; false leaves the page as it is. */
  readonly mayNavigate: (url: string) => boolean;
  readonly onEvent: (event: WebViewEvent) => void;
}

/**
 * A web page of somebody else, who is given nothing: neither camera nor microphone nor place, no file, no password,
 * no cookie for third parties, nothing over http, no look into the application.
 */
export interface WebView {
  load(url: string): Promise<void>;
  /** Draws the page in the place of an element. Returns the function that removes it. */
  show(element: HTMLElement): () => void;
  canGoBack(): Promise<boolean>;
  goBack(): Promise<void>;
  /** Ends the page with all that it does. */
  close(): void;
}

export interface WebViews {
  /** Makes an empty page; a `NoHandlerError` where the phone can't show any. */
  open(options: WebViewOptions): Promise<WebView>;
}

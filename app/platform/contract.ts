import type { PhoneMethodName } from './phone-methods.ts';
import type {
  ApplicationState,
  DeviceSettings,
  FileEntry,
  HostValue,
  SharedFile,
  SqlRow,
  SqlStatement,
  WebViewEvent,
} from './platform.ts';

/**
 * Every call between page and host. A call takes one value and answers with one; `docs/phone-and-shop.md` tells how they
 * travel. The types bind both ends: neither compiles until it answers everything here.
 */
type Call<Input = void, Output = void> = (input: Input) => Promise<Output>;

export interface ChannelCall {
  readonly channel: string;
  readonly method: string;
  readonly argument: HostValue;
}

interface HostChannelCalls {
  invoke: Call<ChannelCall, HostValue>;
  /** Between these two the page hears the events of a channel, so that their source should run. */
  listen: Call<string>;
  unlisten: Call<string>;
}

/** The page numbers its transfers, so that it can end one whose head has not come yet. */
export type TransferId = number;

export interface TransferRequest {
  readonly transfer: TransferId;
  readonly method: string;
  readonly url: string;
  /**
   * Sent as given. Only where they name neither "Accept-Encoding" nor "Range", the host asks for what it can unpack, and
   * hands over the plain body; otherwise the body comes as the server has sent it.
   */
  readonly headers: readonly (readonly [string, string])[];
  readonly body: string | Uint8Array | null;
  /** The page will read the answer's body. */
  readonly reads: boolean;
}

export interface BodyPiece {
  readonly bytes: Uint8Array;
  /** Nothing comes after it. */
  readonly done: boolean;
}

export interface TransferHead {
  readonly status: number;
  readonly reason: string;
  readonly headerList: readonly (readonly [string, string])[];
  /** Where a browser window can fetch a long body from its host: many times faster than in messages. A phone says null. */
  readonly address: string | null;
  /** The beginning of a body that is read, if it came together with the head; else `read` begins with it. */
  readonly first: BodyPiece | null;
}

export interface TransferSave {
  readonly transfer: TransferId;
  readonly path: string;
  readonly offset: number;
  readonly limit: number | null;
}

interface HttpCalls {
  /** Answers as soon as the head is there, whatever its status: redirects are not followed. */
  send: Call<TransferRequest, TransferHead>;
  /**
   * The next piece of the body. The page asks for up to eight at once, and they must be answered in order. The host reads
   * on only when it is asked.
   */
  read: Call<TransferId, BodyPiece>;
  /** Writes the body to a file and answers with the number of bytes. */
  save: Call<TransferSave, number>;
  /** Ends a transfer at any moment; its open calls fail. */
  cancel: Call<TransferId>;
  setProxy: Call<string | null>;
}

/** Numbered by the page, like transfers. */
export type SocketId = number;

export interface SocketOpening {
  readonly socket: SocketId;
  readonly url: string;
  readonly protocols: readonly string[];
  readonly headers: readonly (readonly [string, string])[];
  readonly pingIntervalMs: number | null;
  /** Of one message, unpacked. A longer one ends the connection while it comes in. */
  readonly mostBytes: number;
  /** Whether the server may send its messages packed. */
  readonly packed: boolean;
}

interface SocketCalls {
  /** Answers with the chosen subprotocol. */
  open: Call<SocketOpening, string>;
  /** What has come since the last time, at least one message; after the last one the close code. */
  receive: Call<
    SocketId,
    { readonly messages: readonly (string | Uint8Array)[]; readonly closed: number | null }
  >;
  send: Call<{ readonly socket: SocketId; readonly message: string | Uint8Array }>;
  close: Call<{ readonly socket: SocketId; readonly code: number | null; readonly reason: string }>;
  /** Breaks the connection off without a farewell. */
  abort: Call<SocketId>;
}

/** Numbered by the page, like transfers. */
export type ServerId = number;

/** Numbered by the host. */
export type GuestId = number;

export interface ServerOpening {
  readonly server: ServerId;
  readonly backlog: number | null;
  readonly idleTimeoutMs: number | null;
}

/** A request that waits for the page's judgement. */
export interface GuestRequest {
  readonly server: ServerId;
  readonly guest: GuestId;
  readonly remoteAddress: string;
  readonly method: string;
  readonly target: string;
  readonly headerList: readonly (readonly [string, string])[];
}

interface LoopbackCalls {
  /** Answers with the port. */
  listen: Call<ServerOpening, number>;
  refuse: Call<GuestId>;
  /** Ends when the request has become a websocket, which from then on is one of the page's sockets. */
  upgrade: Call<{
    readonly guest: GuestId;
    readonly socket: SocketId;
    readonly pingIntervalMs: number | null;
    /** As for the page's other sockets; it ends with code 1008. */
    readonly mostBytes: number;
  }>;
  close: Call<ServerId>;
}

interface FileCalls {
  length: Call<string, number | null>;
  read: Call<{ readonly path: string; readonly offset: number; readonly count: number | null }, Uint8Array>;
  write: Call<{ readonly path: string; readonly bytes: Uint8Array }>;
  append: Call<{ readonly path: string; readonly bytes: Uint8Array }>;
  truncate: Call<{ readonly path: string; readonly length: number }>;
  flush: Call<string>;
  rename: Call<{ readonly from: string; readonly to: string }>;
  delete: Call<string>;
  list: Call<string, readonly FileEntry[]>;
  sha256: Call<{ readonly job: number; readonly path: string }, string>;
  /** Ends a running digest; its call fails. */
  cancelSha256: Call<number>;
}

export type PreferenceValue = boolean | number | string | readonly string[];

interface PreferenceCalls {
  /** Texts that were too long for the page's start; nothing for those that are gone by now. */
  read: Call<readonly string[], readonly (string | null)[]>;
  set: Call<{ readonly key: string; readonly value: PreferenceValue }>;
  remove: Call<string>;
}

interface SecureStoreCalls {
  read: Call<string, string | null>;
  write: Call<{ readonly key: string; readonly value: string }>;
  delete: Call<string>;
  readAll: Call<void, readonly (readonly [string, string])[]>;
}

export interface DatabaseOpening {
  readonly name: string;
  readonly version: number;
  readonly onOpen: readonly string[];
  readonly onCreate: readonly string[];
}

export interface DatabaseWork {
  readonly database: number;
  readonly statement: SqlStatement;
}

interface DatabaseCalls {
  /** Answers with the number of the new connection. */
  open: Call<DatabaseOpening, number>;
  all: Call<DatabaseWork, readonly SqlRow[]>;
  run: Call<DatabaseWork, number>;
  batch: Call<{ readonly database: number; readonly statements: readonly SqlStatement[] }>;
  /** Takes the write lock; waits for it as long as the connection's busy time-out allows. */
  begin: Call<number>;
  commit: Call<number>;
  rollback: Call<number>;
  close: Call<number>;
  delete: Call<string>;
}

interface HostDeviceCalls {
  close: Call;
  copyText: Call<string>;
  pasteText: Call<void, string | null>;
  share: Call<
    { readonly text: string | null; readonly subject: string | null; readonly file: SharedFile | null },
    boolean
  >;
  openExternally: Call<string, boolean>;
  /** Where a browser on the host's machine finds what the application knows by another address. */
  addressOutside: Call<string, string>;
  haptic: Call<'selection' | 'light' | 'medium' | 'heavy'>;
  clickSound: Call;
}

/** Numbered by the page, like transfers. */
export type WebViewId = number;

/** In points from the window's upper left corner. */
export interface WebViewBounds {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

interface WebViewCalls {
  /** Makes an empty page that has no rights; see `WebView`. */
  open: Call<{ readonly view: WebViewId; readonly scripts: boolean }>;
  /** Loads a document. A phone draws it itself, and answers null; a browser window is told where it finds the document. */
  load: Call<{ readonly view: WebViewId; readonly url: string }, string | null>;
  /** Where a phone draws the page; without a place it is hidden. */
  place: Call<{ readonly view: WebViewId; readonly bounds: WebViewBounds | null }>;
  /** A browser window has drawn the document that it has found last. */
  drawn: Call<WebViewId>;
  canGoBack: Call<WebViewId, boolean>;
  goBack: Call<WebViewId>;
  /** Stops the page's scripts, puts an empty document in its place and removes it. A last `place` may follow. */
  close: Call<WebViewId>;
}

/** What the host answers. Without the services that say what they cost, the application still takes orders. */
export interface HostCalls {
  readonly channels: HostChannelCalls;
  readonly http: HttpCalls;
  /** Without them news of the shop come later, over `http`. */
  readonly sockets: SocketCalls;
  /** Without them no other application on the phone can be paired with this one. */
  readonly loopback: LoopbackCalls;
  /** Without them each photo is fetched anew after a start, and nothing can be downloaded. */
  readonly files: FileCalls;
  readonly preferences: PreferenceCalls;
  readonly secureStore: SecureStoreCalls;
  /** Without them the catalog can't be searched offline. */
  readonly databases: DatabaseCalls;
  /** Without it there is neither clipboard nor sharing, and no link leads out of the application. */
  readonly device: HostDeviceCalls;
  /** Without them no order can be paid on the web page of a bank. */
  readonly webViews: WebViewCalls;
}

/** The device as the host sees it; text sizes as points of a curve, because a function cannot travel. */
export interface DeviceReport extends Omit<DeviceSettings, 'scaleText'> {
  readonly state: ApplicationState;
  /** Pairs of a text size and the size it is shown in, rising; sizes between them lie on the line. */
  readonly textSizes: readonly (readonly [number, number])[];
}

/** What the page answers. */
export interface PageCalls {
  readonly channels: {
    invoke: Call<ChannelCall, HostValue>;
    event: Call<{ readonly channel: string; readonly event: HostValue }>;
  };
  readonly http: {
    /** Bytes written so far by a `save`. */
    progress: Call<{ readonly transfer: TransferId; readonly written: number }>;
  };
  readonly loopback: {
    /** Somebody on this phone has come to a server of the page. */
    request: Call<GuestRequest>;
  };
  readonly device: {
    changed: Call<DeviceReport>;
    /** The system's back; true when the page used it up. */
    back: Call<void, boolean>;
  };
  readonly webViews: {
    /** Asked before each document of such a page, also after a redirect; nothing is sent until the answer is true. */
    mayNavigate: Call<{ readonly view: WebViewId; readonly url: string }, boolean>;
    tell: Call<{ readonly view: WebViewId; readonly event: WebViewEvent }>;
  };
}

/** Key of the bootstrap, the one long text that stands in the page itself: the first screen is drawn from it. */
export const firstText = 'bootstrap';

/** What the page knows before its first call, so that start-up waits for nothing. The host writes it into the page. */
export interface PageStart {
  /** She comes by a notification of the present push binding: its event. `takeOpened` gives it, too. */
  readonly awaitedNotice: string | null;
  readonly directories: { readonly support: string; readonly cache: string; readonly temporary: string };
  /** In the order in which the keys were first written. Null stands for a long text, which is read later. */
  readonly preferences: readonly (readonly [string, PreferenceValue | null])[];
  readonly device: DeviceReport;
  /** What channels answer to the questions of every start, by channel and method. */
  readonly answers: ChannelAnswers;
}

export type ChannelAnswers = Readonly<Partial<Record<PhoneMethodName, HostValue>>>;

/** The names of all calls: nothing else of an answering object can be reached over the port. */
export type CallNames<Calls> = {
  readonly [Service in keyof Calls]: { readonly [Name in keyof Calls[Service]]: true };
};

export const hostCallNames: CallNames<HostCalls> = {
  channels: { invoke: true, listen: true, unlisten: true },
  http: { send: true, read: true, save: true, cancel: true, setProxy: true },
  sockets: { open: true, receive: true, send: true, close: true, abort: true },
  loopback: { listen: true, refuse: true, upgrade: true, close: true },
  files: {
    length: true,
    read: true,
    write: true,
    append: true,
    truncate: true,
    flush: true,
    rename: true,
    delete: true,
    list: true,
    sha256: true,
    cancelSha256: true,
  },
  preferences: { read: true, set: true, remove: true },
  secureStore: { read: true, write: true, delete: true, readAll: true },
  databases: {
    open: true,
    all: true,
    run: true,
    batch: true,
    begin: true,
    commit: true,
    rollback: true,
    close: true,
    delete: true,
  },
  device: {
    close: true,
    copyText: true,
    pasteText: true,
    share: true,
    openExternally: true,
    addressOutside: true,
    haptic: true,
    clickSound: true,
  },
  webViews: {
    open: true,
    load: true,
    place: true,
    drawn: true,
    canGoBack: true,
    goBack: true,
    close: true,
  },
};

export const pageCallNames: CallNames<PageCalls> = {
  channels: { invoke: true, event: true },
  http: { progress: true },
  loopback: { request: true },
  device: { changed: true, back: true },
  webViews: { mayNavigate: true, tell: true },
};

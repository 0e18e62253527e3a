import type { JsonObject } from '../base/json.ts';

/**
 * What phone and page ask of each other by name, beside the services of `contract.ts`. An argument and an answer are
 * what a sound end sends: whoever gets one reads it like anything else from outside. Nothing travels as null.
 *
 * A phone may lack a channel or a method; the call then ends with "no handler", `askPhone` gives nothing, and the
 * application does without. It needs `getDistributionContext` to start, and `recordNativeOtpWitness` to sign anybody in
 * by phone number. What is lost without the others stands beside them.
 */
export interface PhoneMethods {
  'zelvora/platform': PlatformMethods;
  /** Codes of text messages must be typed. */
  'zelvora/auth': SmsMethods;
  /** Nobody signs in with a Google account. */
  'zelvora/google_accounts': GoogleMethods;
  /** An address has to be found on the map. */
  'zelvora/location': LocationMethods;
  /** Nothing: the page draws its own messages and questions. */
  'zelvora/native_feedback': FeedbackMethods;
  /** Photos that must not be captured are never shown, and those of the gallery are such. */
  'zelvora/product-photo-security': PhotoSecurityMethods;
  /** The home screen has no widgets. */
  'zelvora/home_widgets': HomeWidgetMethods;
  /** No file goes with a request, and none that was downloaded can be opened. */
  'ir.zelvora.app/files': FileMethods;
  /** No code is scanned. */
  'zelvora/product-qr': ScannerMethods;
  /** No product is passed to a phone nearby. */
  'zelvora/product-ble': BluetoothMethods;
  /** No cart is passed to a phone nearby. */
  'zelvora/line-exchange': LineExchangeMethods;
  /** No catalog file is taken from elsewhere. */
  'zelvora/catalog_exchange': CatalogExchangeMethods;
  /** The offline catalog is only renewed while the application is open. */
  'zelvora/catalog_refresh': CatalogRefreshMethods;
  /** These three: nobody hears of her orders while the application is closed. */
  'zelvora/push': PushMethods;
  'zelvora/push-client': PushClientMethods;
  'zelvora/push-client/background': { 'MessagingBackground#initialized'(): null };
  /** New versions must be installed by hand. */
  'zelvora/updates': UpdateMethods;
}

/** What the page answers. */
export interface PageMethods {
  'zelvora/automation': AutomationMethods;
  'zelvora/native_feedback': FeedbackNews;
  /** One step of what "send", "scan" or "read" has begun. */
  'zelvora/product-ble': { state(step: BluetoothStep): null };
  /** A catalog file has come: "takeCatalog" gives it. */
  'zelvora/catalog_exchange': { incoming(): null };
  'zelvora/catalog_refresh': CatalogRefreshOrders;
  'zelvora/push-client': PushClientNews;
  'zelvora/push-client/background': BackgroundMessages;
  /** The notification of an update was tapped. */
  'zelvora/updates': { notificationOpened(): null };
  'zelvora/host_window': HostWindowMethods;
}

/** What the phone tells whoever listens. */
export interface PhoneEvents {
  /** A link to be opened, while the application runs. */
  'zelvora/links': string;
  /** The code of a text message. */
  'zelvora/otp': string;
  /** A word, or a push message: `opened` when its notification was tapped. */
  'zelvora/push/events': PushWord | { readonly data: PushPayload; readonly opened: boolean };
}

// The phone itself

type Market = 'myket' | 'bazaar';

export type DistributionContext =
  | { schema_version: 1; distribution: 'direct'; installer_market: Market | null }
  | { schema_version: 2; distribution: 'store'; installer_market: Market | null; marketplace: Market };

interface PlatformMethods {
  /** How the application came to this phone. Without an answer within four seconds it does not start. */
  getDistributionContext(): DistributionContext;
  appVersion(): {
    package_name: string;
    version_code: number;
    version_name: string;
    install_epoch_seconds: number;
  };
  deviceInfo(): {
    packageName: string;
    versionCode: number;
    sdkInt: number;
    /** The folder for packages that the application fetches itself. The service `files` reaches it. */
    updateDirectory: string;
    /** `files` reads it, wherever it lies. Without it each update comes as a whole package. */
    installedApkPath: string | null;
  };
  /** The application fetches no package any more. */
  cancelUpdate(): null;
  deviceReport(): {
    version_code: number;
    sdk_int: number;
    manufacturer: string;
    model: string;
    abi: string;
    ram_class: string;
    form_factor: string;
  };

  /** The link that the application was started with, once. */
  initialLink(): string | null;
  /** A link that is none of the application's: another one may know it. */
  openUnsupportedLink(link: { url: string }): boolean;
  openStoreListing(listing: { market: Market }): { opened: boolean };
  openNotificationSettings(): null;
  /** True when the phone has played a cue of its own. */
  interactionFeedback(cue: { kind: 'select' | 'add' | 'remove' | 'favorite' }): boolean;
  /** Lets the application's icon follow its look. */
  setLauncherAppearance(look: 'system' | 'light' | 'dark'): boolean;
  /** Takes the whole screen for a photo, or gives it back. */
  galleryImmersive(immersive: boolean): null;
  /** Gives the folder's name. Fails with "gallery_card_permission". */
  saveGalleryCard(picture: { name: string; bytes: Uint8Array }): string | null;

  /** Keeps one step of a sign-in by code, and numbers it from 1. Without an answer there is no such sign-in. */
  recordNativeOtpWitness(step: OtpWitness): number;
  /** The same for a code that the phone has handed over by itself. */
  recordNativeOtpAutofill(code: { request_id: string; challenge_digest: string }): null;
  /** Has the shopper confirm her account anew. Fails with "cancelled" when she does not. */
  reauthenticateGoogle(proof: { serverClientId: string; nonce: string }): { idToken: string };
  cancelGoogleReauthentication(): null;

  sharePublicProduct(product: { productId: number }): boolean;
  /** The other application that hears which products are looked at. */
  productEventTarget(): string | null;
  /** Who has signed that application. */
  inspectProductTarget(target: { package: string }): { package: string; identity: string } | null;
  /** Without a target nobody hears any more. */
  setProductTarget(target?: { package: string; identity: string }): boolean;
  notifyProductOpened(product: { productId: number }): null;

  checkMarketplaceUpdate(request: MarketRequest): MarketAnswer;
  installMarketplaceUpdate(request: MarketRequest): MarketAnswer;
  cancelMarketplaceUpdate(request: MarketRequest): null;
}

export type OtpWitness =
  | {
      event: 'begin_request';
      request_id: string;
      recipient_sha256: string;
      format: 'android_hash' | 'default';
      resend: boolean;
    }
  | { event: 'begin_verify'; request_id: string; challenge_digest: string }
  | ({ event: 'headers'; http_status: number; reference: string | null } & OtpAttempt)
  | ({ event: 'outcome'; outcome: string; challenge_digest: string | null } & OtpAttempt);
type OtpAttempt = { request_id: string; kind: 'request' | 'verify'; sequence: number };

export type MarketRequest = { market: Market; request_id: string };
export type MarketAnswer = {
  schema_version: 1;
  market: Market;
  /** Myket can't tell "current", "available" and "downloaded". */
  state:
    | 'current'
    | 'available'
    | 'downloaded'
    | 'handoff'
    | 'store_missing'
    | 'store_update_required'
    | 'unavailable';
  /** Of Bazaar alone, when it is "available" or "handoff". */
  target_version_code?: number;
};

/** True when the phone waits for a message; its code comes as an event of "zelvora/otp". */
interface SmsMethods {
  startSmsRetriever(wanted: { codeLength: number }): boolean;
  /** Asks the shopper before it hands over a code. */
  startSmsConsent(wanted: { codeLength: number }): boolean;
  stopSmsConsent(): null;
}

interface GoogleMethods {
  initialize(shop: { serverClientId: string }): null;
  /** Fails with "canceled" when the shopper chooses no account. */
  authenticate(): { idToken: string };
  signOut(): null;
}

interface LocationMethods {
  /** Ends by itself. Fails with "permission_denied", "location_disabled" or "cancelled". `accuracy` is in metres. */
  currentPosition(): { lat: number; lon: number; accuracy?: number } | null;
  cancel(): null;
}

/** Colours are numbers, 0xAARRGGBB. */
type FeedbackStyle = {
  icon: 'loading' | 'info' | 'success' | 'warning' | 'error' | 'question' | 'copy' | 'download';
  dark: boolean;
  surface: number;
  ink: number;
  primary: number;
  onPrimary: number;
  success: number;
};

/** The phone's own toasts, questions and download panel. True when they are shown. */
interface FeedbackMethods {
  /** Takes the place of the toast before, and stays until it is dismissed. `reduced` asks for less motion. */
  toast(
    toast: FeedbackStyle & {
      message: string;
      token: number;
      action: string | null;
      progress: null;
      reduced: boolean;
    },
  ): boolean;
  dismissToast(toast: { token: number }): boolean;
  /** True when the shopper says yes. Fails with "feedback_unavailable" when the phone can't ask. */
  confirm(
    question: FeedbackStyle & { title: string; message: string; confirm: string; cancel: string },
  ): boolean;
  /** Shows the panel of this token, or what has changed in it. Sizes are in bytes. */
  progress(
    panel: FeedbackStyle & {
      token: number;
      title: string;
      file: string;
      caption: string;
      detail: string;
      received: number;
      total: number;
      active: boolean;
      reduced: boolean;
    },
  ): boolean;
  closeProgress(panel: { token: number }): boolean;
}

/** What the shopper did, with the token of the toast or panel. */
interface FeedbackNews {
  action(token: number): null;
  dismiss(token: number): null;
  hideProgress(token: number): null;
  cancelProgress(token: number): null;
  /** The system reports that the screen was captured. */
  screenCaptureReported(): null;
}

/** The window can't be captured as long as one token of 32 hexadecimal digits is held. */
interface PhotoSecurityMethods {
  acquire(token: string): boolean;
  release(token: string): null;
}

interface HomeWidgetMethods {
  replace(data: WidgetData): boolean;
}

export type WidgetData = {
  products?: readonly { id: number; name: string; price?: string }[];
  /** By currency, such as "usd", and under "usdDate" the day. */
  rates?: Readonly<Record<string, string>>;
  /** When the personal lists below must go, in milliseconds since 1970. */
  expiresAt?: number;
  orders?: readonly string[];
  favorites?: readonly string[];
  cart?: readonly string[];
};

interface FileMethods {
  /** Shows a finished download in another application. */
  openDownload(file: { path: string; mimeType: string | null }): boolean;
  /** Puts a copy of what the shopper chooses into the folder "request-attachments". */
  pickRequestFile(wanted: {
    extensions: readonly string[];
    maxBytes: number;
  }): { path: string; name: string } | null;
}

// Other phones nearby

export type ScanEnd = { state: 'cancelled' | 'permission' | 'timeout' | 'invalid' | 'unavailable' };

/** Each opens the camera for one code. */
interface ScannerMethods {
  scan(): { state: 'found'; url: string } | ScanEnd;
  pair(): { state: 'found'; payload: string } | ScanEnd;
  envelope(): { state: 'found'; payload: string } | ScanEnd;
  preparePeer(): { state: 'ready' } | ScanEnd;
}

/** True when the phone begins; how it goes on it tells with "state". The newest session ends the one before. */
interface BluetoothMethods {
  send(product: { session: number; productId: number; sku?: string }): boolean;
  scan(search: { session: number }): boolean;
  read(sender: { session: number; code: string }): boolean;
  stop(search: { session: number }): boolean;
}

export type BluetoothStep = {
  session: number;
  /** After "received" and all that follow, the session is over. */
  state:
    | 'advertising'
    | 'scanning'
    | 'received'
    | 'denied'
    | 'location'
    | 'disabled'
    | 'unsupported'
    | 'empty'
    | 'expired'
    | 'stopped'
    | 'invalid'
    | 'failed';
  /** Under which the phone is "advertising". */
  code?: string;
  /** What it finds while "scanning". */
  codes?: readonly string[];
  /** What it has "received". */
  url?: string;
};

/** Seals a list for one other phone. The codes begin with "zvpair:" and "zvdata:". */
interface LineExchangeMethods {
  createPairing(): string;
  seal(list: { pairing: string; payload: string }): string;
  /** Once for each pairing. */
  open(envelope: string): string | null;
  close(): null;
}

interface CatalogExchangeMethods {
  /** Each file once. */
  takeCatalog(): Uint8Array | null;
  /** Shares the package from which the application was installed. */
  shareApp(): boolean;
}

// What goes on while the application is closed

/** A day is a text such as "2024-05-01". */
interface CatalogRefreshMethods {
  /** The page answers from now on. */
  ready(): null;
  status(): { topic: string; available: boolean; requested: boolean; retiring: boolean };
  setRequested(requested: boolean): boolean;
  /** The topic is left: nothing is retiring any more. */
  retired(): boolean;
  /** Whether the renewal of this day may go on. */
  authorized(day: string): boolean;
  trialAuthorized(day: string): boolean;
}

/** Each renewal ends with true when the catalog is new. */
interface CatalogRefreshOrders {
  refresh(day: string): boolean;
  trialRefresh(day: string): boolean;
  /** Ends the renewal of this day. */
  cancel(day: string): boolean;
  /** Whether this phone may try the renewal before the shop offers it. */
  qualify(qualified: boolean): boolean;
  trialReady(): boolean;
  trialStatus(): { requested: boolean; subscribed: boolean; retired: boolean; dark: boolean };
}

/** The unread notices are others now, the phone has heard of a release, or a story was opened. */
export type PushWord = 'account.hint.received' | 'direct.release.received' | 'story.opened';

/** That something has happened, and for which binding; not what. */
export type PushPayload = { readonly event_id: string; readonly binding_id: string; readonly kind: string };

type BadgeState = 'idle' | 'active' | 'permission' | 'blocked' | 'busy';

interface PushMethods {
  initializeGate(): { contract: 1; available: boolean };
  /** Until then, in milliseconds since 1970, messages for this binding are shown. */
  bind(binding: { binding_id: string; expires_at: number }): null;
  clearBinding(): null;
  /** The message whose notification has started the application, once. */
  takeOpened(): PushPayload | null;
  /** True when no notification tells of this event: the application will. */
  claimForeground(event: { binding_id: string; event_id: string }): boolean;
  setUnread(count: UnreadMap): null;
  /** The event of the notification that is shown. */
  activeOrderHint(binding: { binding_id: string }): string | null;

  storyStatus(): {
    topic: string;
    available: boolean;
    requested: boolean;
    active: boolean;
    retiring: boolean;
    channel_enabled: boolean;
  };
  storyConfigure(choices: { requested?: boolean; discovery?: boolean }): boolean;
  storyRetired(): boolean;
  takeStoryOpened(): string | null;
  storySettings(): boolean;

  releaseStatus(): {
    topic: string;
    available: boolean;
    requested: boolean;
    retiring: boolean;
    last_version?: number;
    received_at?: number;
  };
  releaseConsent(choice: { enabled: boolean }): boolean;
  releaseRetired(): boolean;

  /** A test of the number on the application's icon, which ends by itself. */
  badgeDemoStart(): BadgeState;
  badgeDemoStatus(): BadgeState;
  badgeDemoStop(): BadgeState;
}

export type UnreadMap = {
  binding_id: string;
  unread_count: number;
  event_id?: string;
  /** The notification that the phone shows, whether it was read, and what it may say now. */
  expected_hint?: string;
  hint_read?: true;
  verified_event?: string;
  status?: string;
  status_label?: string;
};

type PushClient = { appName: string };
/** 0 denied, 1 authorized, 2 provisional, 3 denied for good; anything else: not asked yet. */
type PushSettings = { authorizationStatus: number };

/** The client of the push service. Its failures carry `code` and `message` of the service as details. */
interface PushClientMethods {
  /** The installation's id comes afterwards. */
  'Messaging#register'(client: PushClient): null;
  'Messaging#unregister'(client: PushClient): null;
  'Messaging#subscribeToTopic'(topic: PushClient & { topic: string }): null;
  'Messaging#unsubscribeFromTopic'(topic: PushClient & { topic: string }): null;
  'Messaging#setAutoInitEnabled'(choice: PushClient & { enabled: false }): { isAutoInitEnabled: boolean };
  'Messaging#requestPermission'(
    wanted: PushClient & { permissions: Readonly<Record<string, boolean>> },
  ): PushSettings;
  'Messaging#getNotificationSettings'(client: PushClient): PushSettings;
}

/** The form of a message stands in `features/push/remote-message.ts`. */
interface PushClientNews {
  'Messaging#onRegistered'(installationId: string): null;
  'Messaging#onUnregistered'(installationId: string): null;
  'Messaging#onTokenRefresh'(token: string): null;
  'Messaging#onMessage'(message: JsonObject): null;
  'Messaging#onMessageOpenedApp'(message: JsonObject): null;
  'Messaging#backgroundMessageHandlerExpected'(expected: boolean): null;
  'Messaging#onBackgroundMessage'(message: JsonObject): null;
}

interface BackgroundMessages {
  'MessagingBackground#onMessage'(call: { userCallbackHandle: number; message: JsonObject }): null;
}

/** A release as it travels. `features/updates/` reads its parts in `update-delta.ts` and `release-notes.ts`. */
export type ReleaseMap = {
  package: string;
  version_code: number;
  version_name: string;
  apk_url: string;
  sha256: string;
  bytes: number;
  min_sdk: number;
  deltas?: JsonObject[];
  release_notes?: JsonObject;
};

/** Instants are in milliseconds since 1970. */
export type UpdateStatus = {
  phase:
    | 'idle'
    | 'checking'
    | 'available'
    | 'queued'
    | 'downloading'
    | 'paused'
    | 'cancelled'
    | 'awaiting_network'
    | 'awaiting_metered_consent'
    | 'awaiting_space'
    | 'verifying'
    | 'ready'
    | 'error';
  /** The release that the service works on. */
  candidate: ReleaseMap | null;
  /** The newest that it knows. */
  latest: ReleaseMap | null;
  installed_version_code: number;
  installed_version_name: string;
  downloaded_bytes: number;
  total_bytes?: number;
  free_bytes: number;
  connected: boolean;
  metered: boolean;
  metering_known: boolean;
  notifications_allowed: boolean;
  enabled: boolean;
  open_requested: boolean;
  /** The package is there and has been checked. */
  verified_ready: boolean;
  ready_at: number | null;
  checked_at: number | null;
  outdated_since: number | null;
  error_code: string | null;
  bytes_per_second?: number;
  eta_seconds?: number;
};

type Candidate = { candidate_sha256: string };

/** The phone's update service. What an order leads to is in the next "status". */
interface UpdateMethods {
  status(): UpdateStatus;
  /** Without an address the service rests. */
  configure(source: { manifest_url: string | null; enabled: boolean }): null;
  check(): null;
  checkIfStale(): null;
  start(download: Candidate & { confirm_metered: boolean }): null;
  resume(download: Candidate & { confirm_metered: boolean }): null;
  pause(): null;
  cancel(download: Candidate): null;
  /** Takes over a package that the application has fetched itself. */
  adoptPrepared(prepared: { path: string; candidate: ReleaseMap }): null;
  /** "installer_opened", "permission_required" or another word for a failure. */
  installPrepared(prepared: Candidate & { version_code: number; allow_settings: boolean }): {
    status: string;
  };
  /** True once for each tapped notification. */
  consumeOpenRequest(): boolean;
  requestNotificationPermission(): null;
  openNotificationSettings(): null;
  recordManualDownloadStarted(download: Candidate): null;
  recordManualUpdateAttempt(download: Candidate): null;

  /** The journal of updates, until the shop has heard of it. */
  configureTelemetry(choice: { enabled: boolean }): { schema_version: 1; enabled: boolean };
  pendingTelemetry(page: { limit: number; after_intent_id?: string }): JournalPage;
  ackTelemetry(event: { intent_id: string; payload_hash: string }): { acknowledged: boolean };
  recordUsableLaunch(): null;
  recordOfferDisplayed(offer: Candidate): null;
}

/** The form of an event stands in `features/updates/update-event-records.ts`. */
export type JournalPage = {
  schema_version: 1;
  unreadable: boolean;
  events: { body: JsonObject; payload_hash: string }[];
  /** How many events found no room. */
  overflow: number;
  coverage_unknown: number;
};

// For developers

interface AutomationMethods {
  /** Lets a program that knows the token drive the application; gives the port on which it listens. */
  enable(session: { token: string }): number;
  disable(): null;
}

/** A browser window shows what a phone's system would show by itself. No phone calls these. */
interface HostWindowMethods {
  choose(question: {
    title: string;
    options: readonly { value: string; label: string; note: string }[];
  }): string | null;
  pickFile(wanted: {
    extensions: readonly string[];
    maxBytes: number;
  }): { name: string; bytes: Uint8Array } | null;
  /** A picture of what the camera sees. */
  look(): Uint8Array | null;
  close(): null;
}

// How this list types both ends

/** What a method takes: nothing, or one value. */
type Given<Method> = Method extends (...given: infer Values) => unknown ? Values : never;

/** A method by its name, with what it takes. */
type CallOf<Methods> = {
  [Name in keyof Methods]: [method: Name, ...argument: Given<Methods[Name]>];
}[keyof Methods];

/** A call of the page, as it is written after its channel. */
export type PhoneCallOn<Channel extends keyof PhoneMethods> = CallOf<PhoneMethods[Channel]>;
export type PhoneCall = {
  [Channel in keyof PhoneMethods]: [channel: Channel, ...call: CallOf<PhoneMethods[Channel]>];
}[keyof PhoneMethods];
/** A method with its channel, as one text. */
export type PhoneMethodName = {
  [Channel in keyof PhoneMethods]: `${Channel} ${keyof PhoneMethods[Channel] & string}`;
}[keyof PhoneMethods];

/** The same for the phone. */
export type PageCall = {
  [Channel in keyof PageMethods]: [channel: Channel, ...call: CallOf<PageMethods[Channel]>];
}[keyof PageMethods];
export type PhoneEvent = {
  [Channel in keyof PhoneEvents]: [channel: Channel, event: PhoneEvents[Channel]];
}[keyof PhoneEvents];

/** What has come and was not read yet: it should have these parts, and they may hold anything. */
export type Unread<Value> = Value extends object
  ? { readonly [Part in keyof Value]?: unknown } | null
  : Value extends undefined
    ? null
    : unknown;

/** What comes to a method, or to one of several. */
export type ArgumentOf<Method> = Unread<Given<Method>[0]>;

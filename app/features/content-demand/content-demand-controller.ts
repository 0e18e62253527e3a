import { ChangeNotifier } from '../../base/change-notifier.ts';
import { FormatError } from '../../base/errors.ts';
import { notAvailable } from '../../base/not-available.ts';
import type { ContentDemandApi } from './content-demand-api.ts';
import type { ContentQuality } from './content-quality.ts';
import type { PreferencesContentIntentStore } from './preferences-content-intent-store.ts';

/** How it stands with a shopper's request for missing content. */
export type ZvContentFeedbackStatus =
  'idle' | 'sending' | 'offline' | 'pending' | 'uncertain' | 'admitted' | 'error';

/** What a product page shows of missing content and of the request for it. */
export interface ContentDemandSnapshot {
  readonly status: ZvContentFeedbackStatus;
  /** The judgement that the page has shown last. */
  readonly quality: ContentQuality | undefined;
  /** The names of what is missing. */
  readonly subjects: readonly string[];
  /** There is a request, under way or answered. */
  readonly hasIntent: boolean;
  readonly message: string | undefined;
  /** The shop's answer, when it has refused the last request for good. */
  readonly rejection: object | undefined;
  readonly uniqueRequestCount: number | undefined;
  readonly canRequestAgain: boolean;
}

/** What a page tells of itself after a frame. */
export interface ContentPresentation {
  readonly visible: boolean;
  readonly foreground: boolean;
  readonly page: object;
  readonly productId: number;
  readonly quality: ContentQuality | undefined;
  /** Asked after every wait: whether the page still shows this. */
  readonly stillCurrent: () => boolean;
}

const subjectLabels: ReadonlyMap<string, string> = new Map([
  ['missing_image', 'عکس واقعی'],
  ['missing_description', 'توضیحات'],
  ['missing_pinout', 'پین‌آوت'],
]);

const nothing: ContentDemandSnapshot = {
  status: 'idle',
  quality: undefined,
  subjects: [],
  hasIntent: false,
  message: undefined,
  rejection: undefined,
  uniqueRequestCount: undefined,
  canRequestAgain: false,
};

/** Requests for content that a product lacks. There are none: @notAvailable */
export class ContentDemandController extends ChangeNotifier {
  constructor(_api: ContentDemandApi, _store: PreferencesContentIntentStore) {
    super();
  }

  /** Earlier requests have been read, so that none is sent twice. */
  get restored(): boolean {
    return false;
  }

  static subjectLabel(subject: string): string {
    const label = subjectLabels.get(subject);
    if (label === undefined) throw new FormatError('Unknown content subject');
    return label;
  }

  async initialize(): Promise<void> {}

  forProduct(_productId: number): ContentDemandSnapshot {
    return nothing;
  }

  /** A page was drawn. */
  presentAfterFrame(_page: ContentPresentation): void {}

  /** The page is hidden. */
  suspend(_page: object): void {}

  /** The page is closed. */
  release(_page: object): void {}

  async request(_productId: number): Promise<void> {
    throw notAvailable('requests for content');
  }

  async requestAgain(_productId: number): Promise<void> {
    throw notAvailable('requests for content');
  }

  async recover(_productId: number): Promise<void> {
    throw notAvailable('requests for content');
  }
}

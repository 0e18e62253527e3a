import type { Clock } from '../../base/clock.ts';
import { FormatError } from '../../base/errors.ts';
import { isJsonObject, type JsonObject, type JsonValue, objectMap } from '../../base/json.ts';
import type { StoreRepository } from '../../data/store-repository.ts';
import type { AuthController } from '../../features/sign-in/auth-controller.ts';
import type { ClientSupportController } from '../../features/updates/client-support/client-support-controller.ts';
import type { Bootstrap } from '../application/bootstrap.ts';
import type { PushServices } from './push-services.ts';

interface Surroundings {
  readonly repository: Pick<StoreRepository, 'publishedStoryFeed'>;
  readonly auth: Pick<AuthController, 'privateContextAllowed'>;
  readonly clientSupport: Pick<ClientSupportController, 'blocksStore'>;
  readonly clock: Clock;
  readonly foreground: boolean;
  readonly bootstrap: Bootstrap;
  readonly pushes: Pick<PushServices, 'stories'>;
  readonly notify: () => void;
}

const newFor = 60_000;

/** Reads the published stories, and whether the shop offers notices of new ones. */
export class StoryFeed {
  private readonly _hub: Surroundings;
  private _offersNotices: boolean | undefined;
  private _readAt = Number.NEGATIVE_INFINITY;

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  /** The stories were read less than a minute ago. */
  get isFresh(): boolean {
    return Math.abs(this._hub.clock.now() - this._readAt) < newFor;
  }

  /** The stories of this moment; nothing when they can't be shown now, or a newer reading has begun. */
  async read(): Promise<readonly JsonValue[] | undefined> {
    const { repository, bootstrap, clock, notify } = this._hub;
    if (!this._isOpen) return undefined;
    const read = bootstrap.beginRead();
    const feed = await repository.publishedStoryFeed();
    if (!bootstrap.isNewest(read) || !this._isOpen) return undefined;
    const { carousels } = feed;
    if (!Array.isArray(carousels)) throw new FormatError('Invalid story response');
    bootstrap.takeStories(carousels, read);
    const offersNotices = objectMap(feed.capabilities).story_notifications === true;
    if (offersNotices !== this._offersNotices) this.syncPush(feed);
    this._readAt = clock.now();
    notify();
    return offersNotices ? carousels : [];
  }

  /** Tells the notices of new stories what the shop says, in a document that has just been read or before. */
  syncPush(feed: JsonObject = {}): void {
    const { carousels, capabilities } = feed;
    if (Array.isArray(carousels)) this._readAt = this._hub.clock.now();
    if (isJsonObject(capabilities)) this._offersNotices = capabilities.story_notifications === true;
    this._hub.pushes.stories?.sync(this._offersNotices);
  }

  private get _isOpen(): boolean {
    const { foreground, auth, clientSupport } = this._hub;
    return foreground && auth.privateContextAllowed && !clientSupport.blocksStore;
  }
}

/*
 * Takes the id of a tapped story from the push and turns it into an open story page or a toast
 * that explains its absence. A check waits for a drawn frame, then the feed is read, the store
 * revealed and the story looked up. Conditions are tested again after each wait, because the
 * shopper may have moved on. The id is consumed only after an outcome was shown; until then it
 * stays in the push for a later check.
 */
import type { AppState } from '../../app-state/app-state.ts';
import type { Pages } from '../../app-state/pages.ts';
import { StateError } from '../../base/errors.ts';
import type { JsonValue } from '../../base/json.ts';
import { ZvToast } from '../../design/toasts/toast.ts';
import type { ViewContext } from '../../design/view-context.ts';
import { ProductStory } from '../../features/stories/product-story.ts';
import { storyProductOpener } from '../../features/stories/view/story-product-opener.ts';
import { afterFrame } from '../../toolkit/frames.ts';
import type { Gates } from './gates.ts';

interface Surroundings {
  readonly hub: Pick<AppState, 'foreground' | 'auth' | 'storyPush' | 'readPublishedStories' | 'loadProduct'>;
  readonly gates: Gates;
  readonly pages: Pages;
  /** None while the root screen is not there. */
  readonly context: ViewContext | undefined;
}

/** Opens the story whose notice the shopper has tapped, as soon as nothing is in its way. */
export class StoryAlerts {
  /**
   * Kept whole and read anew at each step, since the context, the foreground and the gates can
   * change while a story is opening.
   */
  private readonly _root: Surroundings;
  private _isOpening = false;

  constructor(root: Surroundings) {
    this._root = root;
  }

  /**
   * Can be called on every notice: when it can't go ahead it leaves the id where it is, and a
   * later call picks it up.
   */
  readonly check = (): void => {
    const id = this._openedStory;
    if (this._isOpening || id === undefined || !this._isReady) return;
    // Set before the frame is awaited, so that two calls within one frame don't open the story
    // twice.
    this._isOpening = true;
    afterFrame(() => void this._open(id));
  };

  private get _openedStory(): string | undefined {
    return this._root.hub.storyPush?.openedStoryId;
  }

  private get _isReady(): boolean {
    const { hub, gates, context } = this._root;
    return context !== undefined && hub.foreground && !hub.auth.mergeNeedsRecovery && gates.isClear;
  }

  private async _open(id: string): Promise<void> {
    try {
      const isWanted = this._isReady && this._openedStory === id;
      // The id is compared again after the wait, or a story tapped meanwhile would be consumed
      // unseen.
      if (isWanted && (await this._present(id, true)) && this._openedStory === id) {
        this._root.hub.storyPush?.consumeOpened();
      }
    } finally {
      // Must come before the check below, which would otherwise return at once. An unchanged id is
      // not checked again here but waits for the next notice.
      this._isOpening = false;
      // A newer story may have been tapped meanwhile.
      if (this._openedStory !== id) this.check();
    }
  }

  /** True when the shopper has seen the story, or has been told why not. */
  private async _present(id: string, isAlert: boolean): Promise<boolean> {
    const { hub, gates } = this._root;
    const push = hub.storyPush;
    // The first attempt needs its own id still in the push. A retry from the toast needs an empty
    // push, as the id was consumed by then, and so gives way to a newer tap.
    const current = () =>
      this._isReady && push?.active && push.openedStoryId === (isAlert ? id : undefined)
        ? this._root.context
        : undefined;
    if (!current()) return false;
    try {
      const stories = await hub.readPublishedStories();
      const context = current();
      if (!context) return false;
      // Thrown into the catch below, so that a missing list gets the same toast with a retry as a
      // failed read.
      if (!stories) throw new StateError('Story refresh superseded');
      gates.revealStore();
      if (!this._show(stories, id)) ZvToast.show(context, 'این نگاه دیگر در دسترس نیست.');
    } catch {
      const context = current();
      if (!context) return false;
      ZvToast.show(context, 'دریافت نگاه انجام نشد.', {
        kind: 'warning',
        action: { label: 'تلاش دوباره', onPressed: () => void this._present(id, false) },
      });
    }
    return true;
  }

  /** False when the story can't be seen now. */
  private _show(feed: readonly JsonValue[], id: string): boolean {
    const { hub, pages } = this._root;
    const clock = hub.auth.shopClock;
    // One reading of the clock serves both the list and the choice within it, so they can't
    // disagree about the time.
    const now = clock.now();
    const stories = ProductStory.fromFeed(feed, { now });
    const index = stories.findIndex((story) => story.canOpenFromAlert(id, now));
    if (index < 0) return false;
    const openProduct = storyProductOpener(hub, (product) => {
      // The product may arrive after a wait, so readiness is tested again before a page is opened.
      if (this._isReady) pages.open({ kind: 'product', products: [product] });
    });
    pages.open({ kind: 'stories', stories, index, openProduct, clock });
    return true;
  }
}

import { ChangeNotifier, type Listenable, type Listener } from '../../base/change-notifier.ts';
import type { ApplicationState } from '../../platform/platform.ts';
import type { StackRoute } from './stack-route.ts';

/** Where a view stands. The values are always the present ones, so they can be asked again after a wait. */
export interface Place {
  /** The view's route is on top of everything; a view outside any route counts as such. */
  readonly isCurrent: boolean;
  /**
   * Nobody has stilled this part of the screen: it is not hidden, and no page covers it. Whether the shopper
   * wants motion at all is another question: `reducedMotion` of the device's settings.
   */
  readonly mayAnimate: boolean;
  /** Kept alive but not shown: a hidden tab, or a page below another one. */
  readonly offstage: boolean;
  /** Hidden within its page, as a tab that is not chosen. */
  readonly setAside: boolean;
  readonly applicationState: ApplicationState;
}

interface Surroundings {
  readonly parent?: ViewPlace;
  readonly route?: StackRoute;
  readonly offstage?: boolean;
  readonly still?: boolean;
  readonly application?: ApplicationSource;
}

interface ApplicationSource extends Listenable {
  readonly state: ApplicationState;
}

/** The place of a view, derived from the places around it. It listens to them only while somebody listens to it. */
export class ViewPlace extends ChangeNotifier implements Place {
  private readonly _surroundings: Surroundings;
  private _hidden: boolean;
  private _still: boolean;
  private readonly _passOn = () => this.notifyListeners();

  constructor(surroundings: Surroundings = {}) {
    super();
    this._surroundings = surroundings;
    this._hidden = surroundings.offstage ?? false;
    this._still = surroundings.still ?? false;
  }

  get isCurrent(): boolean {
    const { route, parent } = this._surroundings;
    return route ? route.isCurrent : (parent?.isCurrent ?? true);
  }

  get offstage(): boolean {
    const { route, parent } = this._surroundings;
    return this._hidden || (route?.isCovered ?? false) || (parent?.offstage ?? false);
  }

  get setAside(): boolean {
    const { route, parent } = this._surroundings;
    return this._hidden || (!route && (parent?.setAside ?? false));
  }

  get mayAnimate(): boolean {
    return !this._still && !this.offstage && (this._surroundings.parent?.mayAnimate ?? true);
  }

  get applicationState(): ApplicationState {
    const { application, parent } = this._surroundings;
    return application?.state ?? parent?.applicationState ?? 'resumed';
  }

  set({ offstage, still }: { offstage: boolean; still: boolean }): void {
    if (offstage === this._hidden && still === this._still) return;
    this._hidden = offstage;
    this._still = still;
    this.notifyListeners();
  }

  override addListener(listener: Listener): void {
    if (!this.hasListeners) for (const source of this._sources) source.addListener(this._passOn);
    super.addListener(listener);
  }

  override removeListener(listener: Listener): void {
    super.removeListener(listener);
    if (!this.hasListeners) for (const source of this._sources) source.removeListener(this._passOn);
  }

  private get _sources(): readonly Listenable[] {
    const { parent, route, application } = this._surroundings;
    return [parent, route?.stack, application].filter((source) => source !== undefined);
  }
}

import type { AppState } from '../../app-state/app-state.ts';
import { ChangeNotifier } from '../../base/change-notifier.ts';
import type { BackgroundUpdateController } from '../../features/updates/background-update-controller.ts';
import type { PageStackController } from '../../toolkit/pages/page-stack.ts';

interface Surroundings {
  readonly hub: Pick<AppState, 'settings' | 'clientSupport'>;
  readonly navigator: Pick<PageStackController, 'canPop' | 'routes'>;
  readonly automation: { readonly navigated: boolean } | undefined;
  /** Only where the application updates itself, and not at once. */
  readonly updateService: Pick<BackgroundUpdateController, 'visitPending' | 'mandatoryUpdate'> | undefined;
}

/** Why the shop keeps the store closed: the version is being checked or no longer served, or the account is suspended. */
export type SupportGate = 'checking' | 'update' | 'suspended';
/** Why an update comes first: its file is being looked at, or is ready and must be installed. */
export type VisitGate = 'checking' | 'install';

/** What blocks the store, such as an update or a suspension, and whether the store or the welcome lies below. */
export class Gates extends ChangeNotifier {
  private readonly _root: Surroundings;
  private _isRevealed = false;
  private _isLocked: boolean;
  /** An update or a suspension was in the way: no introduction will do instead of a gate from now on. */
  private _wasGated: boolean;
  private _isUpdateOpen = false;

  constructor(root: Surroundings) {
    super();
    this._root = root;
    const { clientSupport } = root.hub;
    this._wasGated = clientSupport.hasVerifiedLock;
    this._isLocked = clientSupport.blocksStore;
  }

  /** Nothing may be opened or reached by keys. */
  get isLocked(): boolean {
    return this._isLocked;
  }

  /** The store is closed for a moment: nothing lies in the way that has buttons of its own. */
  get isChecking(): boolean {
    return this._isLocked && (this.support ?? 'checking') === 'checking' && this.visit !== 'install';
  }

  /** The store is the home, not the welcome. */
  get showsStore(): boolean {
    const { hub, automation } = this._root;
    return hub.settings.welcomed || (automation?.navigated ?? false) || this._isRevealed;
  }

  /** A link, a story or a search leads into the store: it is the home from now on, welcomed or not. */
  revealStore(): void {
    if (this._isRevealed) return;
    this._isRevealed = true;
    this.notifyListeners();
  }

  /** The page of updates is open, or about to be, whatever led there. */
  get isUpdateOpen(): boolean {
    return this._isUpdateOpen || this._root.navigator.routes.some(({ name }) => name === '#update');
  }

  set isUpdateOpen(isOpen: boolean) {
    if (isOpen === this._isUpdateOpen) return;
    this._isUpdateOpen = isOpen;
    this.notifyListeners();
  }

  get support(): SupportGate | undefined {
    const { clientSupport } = this._root.hub;
    if (clientSupport.requiresUpdate) return 'update';
    if (clientSupport.accountSuspended) return 'suspended';
    return clientSupport.blocksStore && !this._canIntroduce ? 'checking' : undefined;
  }

  get visit(): VisitGate | undefined {
    if (this._root.updateService?.mandatoryUpdate) return 'install';
    return this._isWaitingForVisit && !this._canIntroduce ? 'checking' : undefined;
  }

  /** Nothing is in the way of a page that wants to open by itself. */
  get isClear(): boolean {
    return !this._isLocked && !this.isUpdateOpen;
  }

  /** Called whenever one of the sources has changed. */
  readonly sync = (): void => {
    const { hub, updateService } = this._root;
    const { clientSupport } = hub;
    if (clientSupport.hasVerifiedLock || updateService?.mandatoryUpdate) this._wasGated = true;
    this._isLocked =
      clientSupport.blocksStore || updateService?.mandatoryUpdate === true || this._isWaitingForVisit;
    this.notifyListeners();
  };

  private get _isWaitingForVisit(): boolean {
    const { hub, updateService } = this._root;
    const { clientSupport } = hub;
    return (
      updateService?.visitPending === true && clientSupport.showPendingVisit && !clientSupport.hasVerifiedLock
    );
  }

  /** A new shopper reads the welcome while a check is running. */
  private get _canIntroduce(): boolean {
    return !this.showsStore && !this._wasGated && !this._isUpdateOpen && !this._root.navigator.canPop;
  }
}

import type { AppState } from '../../../app-state/app-state.ts';
import { ChangeNotifier, ValueNotifier } from '../../../base/change-notifier.ts';
import type { Clock, Timer } from '../../../base/clock.ts';
import { afterFrame } from '../../../toolkit/frames.ts';

const pauseMs = 350;

type SearchInput = Pick<HTMLElement, 'focus' | 'blur'>;

/**
 * Debounced search of the products tab: a letter shows at once, the list hears of it a frame later, and the shop once the
 * shopper pauses.
 */
export class CatalogSearch extends ChangeNotifier {
  /** What was typed and not asked yet; nothing while field and list agree. */
  readonly awaited = new ValueNotifier<string | undefined>(undefined);
  /** The field tells what the shopper is doing in it: that must not be replaced. */
  isFocused = false;
  isComposing = false;
  private readonly _hub: AppState;
  private readonly _clock: Clock;
  private readonly _onEdit: () => void;
  private _text: string;
  private _observedSearch: string;
  private _searchDebounce: Timer | undefined;
  private _cancelTelling: (() => void) | undefined;
  private _input: SearchInput | null = null;
  private _isFocusWanted = false;

  /** `onEdit` is called when another search begins, by whatever hand. */
  constructor(hub: AppState, clock: Clock, onEdit: () => void) {
    super();
    this._hub = hub;
    this._clock = clock;
    this._onEdit = onEdit;
    this._text = this._observedSearch = hub.query.search;
  }

  get text(): string {
    return this._text;
  }

  /** The field on the screen, once it is there. */
  get input(): SearchInput | null {
    return this._input;
  }

  set input(input: SearchInput | null) {
    this._input = input;
    if (input && this._isFocusWanted) this.focus();
  }

  /** Puts the shopper into the field. At the first visit its tab may still be on its way. */
  focus(): void {
    this._isFocusWanted = !this._input;
    this._input?.focus();
  }

  type(text: string): void {
    this._searchDebounce?.cancel();
    this._searchDebounce = this._clock.after(pauseMs, () => this._ask(text));
    this._show(text);
    this._onEdit();
    this._cancelTelling ??= afterFrame(() => this._tellList());
  }

  /** The shopper has finished: there is nothing to wait for. A search that failed is asked again. */
  submit(): void {
    if (this._hub.catalogMessage !== undefined) this._ask(this._text);
    else this.askNow();
  }

  /** Whoever goes on from the query of the hub finds in it what was typed. */
  askNow(): void {
    if (this._isWaiting) this._ask(this._text);
  }

  clear(): void {
    this._show('');
    this._ask('');
  }

  /** Shows a text that the list has or is about to have. */
  put(text: string): void {
    this._searchDebounce?.cancel();
    this._show(text);
    this._tellList();
  }

  /** Takes over a search that began elsewhere, unless the shopper is writing another one. */
  readonly syncSearch = (): void => {
    const { search } = this._hub.query;
    if (search === this._observedSearch) return;
    const previous = this._observedSearch;
    this._observedSearch = search;
    this._onEdit();
    const isWriting = this.isComposing || this._isWaiting || (this.isFocused && this._text !== previous);
    if (!isWriting) this._show(search);
    this._tellList();
  };

  /** Forgets what was typed and not asked yet. */
  stop(): void {
    this._searchDebounce?.cancel();
    this._tellList();
  }

  private get _isWaiting(): boolean {
    return this._searchDebounce?.active === true;
  }

  private _show(text: string): void {
    if (text === this._text) return;
    this._text = text;
    this.notifyListeners();
  }

  private _ask(search: string): void {
    this._searchDebounce?.cancel();
    void this._hub.refresh(this._hub.query.copyWith({ search }));
    this._tellList();
  }

  private _tellList(): void {
    this._cancelTelling?.();
    this._cancelTelling = undefined;
    const isTyping = this._isWaiting && this._text.trim() !== this._hub.query.search.trim();
    this.awaited.value = isTyping ? this._text : undefined;
  }
}

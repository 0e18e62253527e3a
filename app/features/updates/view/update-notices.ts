interface Screen {
  /** A package waits for its installation. */
  readonly ready: boolean;
  readonly isMounted: boolean;
  notifyListeners(): void;
}

/** Message about the shopper's last action on the update screen, good or bad. */
export class UpdateNotices {
  private readonly _screen: Screen;
  private _info: { readonly text: string; readonly isOfPackage: boolean } | undefined;
  private _failure: string | undefined;

  constructor(screen: Screen) {
    this._screen = screen;
  }

  /** Of a package that waits for its installation it tells only as long as that does. */
  get info(): string | undefined {
    return this._info?.isOfPackage && !this._screen.ready ? undefined : this._info?.text;
  }

  get failure(): string | undefined {
    return this._failure;
  }

  forget(): void {
    this._info = undefined;
    this._failure = undefined;
    this._screen.notifyListeners();
  }

  tell(text: string): void {
    this._info = { text, isOfPackage: this._screen.ready };
    this._screen.notifyListeners();
  }

  fail(text: string): void {
    if (!this._screen.isMounted) return;
    this._failure = text;
    this._screen.notifyListeners();
  }
}

/** For so long after a control has appeared, nobody can have read it. */
export const unreadMs = 400;

/** When each decisive control has last changed what it says: it orders, pays, sends, deletes or saves for all. */
export class DecisiveControls {
  private readonly _since = new WeakMap<Element, number>();

  /** For the `ref` of such a control. */
  readonly watch = (control: Element | null): (() => void) | undefined => {
    if (!control) return undefined;
    const note = () => void this._since.set(control, performance.now());
    note();
    const changes = new MutationObserver(note);
    changes.observe(control, { characterData: true, childList: true, subtree: true });
    return () => {
      changes.disconnect();
      this._since.delete(control);
    };
  };

  has(control: Element | null): boolean {
    return control !== null && this._since.has(control);
  }

  /** Whether it has only just appeared, or become what it is, at this moment. */
  isUnread(control: Element | null, at: number): boolean {
    const since = control ? this._since.get(control) : undefined;
    return since !== undefined && at - since < unreadMs;
  }
}

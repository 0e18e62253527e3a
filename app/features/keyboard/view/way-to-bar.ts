/** Skip key: leads from any place in a list to the bar at the bottom, and back to where the focus was. */
export class WayToBar {
  private _left: HTMLElement | undefined;

  /** False when no bar is in sight. */
  go(): boolean {
    const bar = [...document.querySelectorAll('nav')].find((one) => isReachable(one));
    if (!bar) return false;
    const { activeElement: focused } = document;
    if (bar.contains(focused)) {
      if (this._left && isReachable(this._left)) this._left.focus();
      return true;
    }
    this._left = focused instanceof HTMLElement ? focused : undefined;
    bar.querySelector<HTMLElement>('[aria-current]')?.focus();
    return true;
  }
}

function isReachable(element: HTMLElement): boolean {
  return element.checkVisibility({ checkVisibilityCSS: true }) && !element.closest('[inert]');
}

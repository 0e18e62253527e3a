/**
 * Test switches: they have a route behave as it would only in a rare state. Every route declares its own,
 * so that the control page can list them.
 */
export class Switches {
  private readonly _meanings = new Map<string, string>();
  private readonly _left = new Map<string, number>();

  /** Names the switches of a route, each with what it makes the shop say. */
  declare(meanings: Readonly<Record<string, string>>): void {
    for (const [name, meaning] of Object.entries(meanings)) this._meanings.set(name, meaning);
  }

  /** Turns a switch on for some requests (0 turns it off). */
  set(name: string, times = Number.POSITIVE_INFINITY): void {
    if (!this._meanings.has(name)) throw new Error(`No such switch: ${name}`);
    this._left.set(name, times);
  }

  /** Asked by the route: true when the switch is on, one time less from then on. */
  take(name: string): boolean {
    if (!this._meanings.has(name)) throw new Error(`Undeclared switch: ${name}`);
    const left = this._left.get(name) ?? 0;
    if (left <= 0) return false;
    this._left.set(name, left - 1);
    return true;
  }

  get all(): { name: string; meaning: string; left: number }[] {
    return [...this._meanings].map(([name, meaning]) => ({ name, meaning, left: this._left.get(name) ?? 0 }));
  }

  clear(): void {
    this._left.clear();
  }
}

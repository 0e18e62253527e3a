/*
 * Reads and writes the state of one product's pinout through the preferences, under keys that
 * begin with its id. Reads supply a default where nothing is stored. Writes are started without
 * waiting for them, so the components keep what they show in their own state.
 */
import type { PinoutSection } from '../../domain/pinout-section.ts';
import type { Preferences } from '../../platform/platform.ts';

const turns = [0, 90, 180, 270];

/** How the shopper left the pinout of a product: what is open, and how each section is turned and shown. */
export class PinoutMemory {
  private readonly _preferences: Preferences;
  private readonly _prefix: string;

  constructor(preferences: Preferences, productId: number) {
    this._preferences = preferences;
    this._prefix = `pdp.pinout.${productId}`;
  }

  isExpanded(groupId?: string): boolean {
    return this._preferences.getBool(this._expandedKey(groupId)) ?? true;
  }

  setExpanded(expanded: boolean, groupId?: string): void {
    void this._preferences.setBool(this._expandedKey(groupId), expanded);
  }

  rotationOf({ id, rotation }: PinoutSection): number {
    const stored = this._preferences.getInt(`${this._prefix}.section.${id}.rotation`);
    // A stored number that is no quarter turn, such as 45, counts as nothing stored, and the
    // section's own rotation is used.
    return stored !== undefined && turns.includes(stored) ? stored : rotation;
  }

  setRotation({ id }: PinoutSection, rotation: number): void {
    void this._preferences.setInt(`${this._prefix}.section.${id}.rotation`, rotation);
  }

  isTable({ id }: PinoutSection): boolean {
    return this._preferences.getBool(`${this._prefix}.section.${id}.table`) ?? false;
  }

  setTable({ id }: PinoutSection, isTable: boolean): void {
    void this._preferences.setBool(`${this._prefix}.section.${id}.table`, isTable);
  }

  /**
   * For product 7 the card has the key 'pdp.pinout.7.expanded', and the group 'side' has
   * 'pdp.pinout.7.group.side'.
   */
  private _expandedKey(groupId: string | undefined): string {
    return groupId === undefined ? `${this._prefix}.expanded` : `${this._prefix}.group.${groupId}`;
  }
}

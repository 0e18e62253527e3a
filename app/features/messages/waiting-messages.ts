import { ChangeNotifier } from '../../base/change-notifier.ts';
import type { Preferences } from '../../platform/platform.ts';

const key = 'messages.waiting.v1';

/**
 * Which conversations hold something that the shop may not have, or has refused unseen. It can be asked at any moment
 * and costs nothing, so that the records themselves are only opened where there is something to do.
 */
export class WaitingMessages extends ChangeNotifier {
  private readonly _preferences: Pick<Preferences, 'getStringList' | 'setStringList'>;

  constructor(preferences: Pick<Preferences, 'getStringList' | 'setStringList'>) {
    super();
    this._preferences = preferences;
  }

  /** The scopes of an account's records. */
  of(owner: number): readonly string[] {
    const start = `${owner}.`;
    return this._all.filter((name) => name.startsWith(start)).map((name) => name.slice(start.length));
  }

  async add(owner: number, scope: string): Promise<void> {
    const name = `${owner}.${scope}`;
    const { _all: all } = this;
    if (all.includes(name)) return;
    const isStored = await this._preferences.setStringList(key, [...all, name]);
    if (isStored) this.notifyListeners();
    else {
      await this.remove(owner, scope); // it would be taken for known
      throw new Error('Not stored');
    }
  }

  /** One that stays by mistake costs a look into its record. */
  async remove(owner: number, scope: string): Promise<void> {
    const name = `${owner}.${scope}`;
    const { _all: all } = this;
    if (!all.includes(name)) return;
    const rest = all.filter((other) => other !== name);
    await this._preferences.setStringList(key, rest).catch(() => false);
  }

  private get _all(): readonly string[] {
    return this._preferences.getStringList(key) ?? [];
  }
}

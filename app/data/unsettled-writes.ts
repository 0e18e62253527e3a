import { ChangeNotifier } from '../base/change-notifier.ts';
import type { Preferences } from '../platform/platform.ts';

type Settings = Pick<Preferences, 'getStringList' | 'setStringList'>;

const key = 'writes.unsettled.v1';
const phones = new WeakMap<Settings, UnsettledWrites>();

/** What can go on after its page has gone. The hub must know how: see `SentWrites`. */
export type WriteKind = 'message' | 'address';

/** A write as its record on the phone is known by. */
export interface NamedWrite {
  readonly owner: number;
  readonly kind: WriteKind;
  readonly name: string;
}

/**
 * Which records on the phone hold something that the shop may not have. It can be asked at any moment and costs nothing,
 * so that the records themselves are only opened where there is something to do.
 */
export class UnsettledWrites extends ChangeNotifier {
  private readonly _settings: Settings;
  private readonly _attended = new Map<string, number>();

  constructor(settings: Settings) {
    super();
    this._settings = settings;
  }

  /** The ones of this phone. */
  static of(settings: Settings): UnsettledWrites {
    const known = phones.get(settings) ?? new UnsettledWrites(settings);
    phones.set(settings, known);
    return known;
  }

  /** The names of an account's records. */
  namesOf(owner: number, kind: WriteKind): readonly string[] {
    const start = keyOf({ owner, kind, name: '' });
    return this._all.filter((one) => one.startsWith(start)).map((one) => one.slice(start.length));
  }

  /** Before the record is written: whatever the phone dies of, none is unknown. Fails when it can't be noted. */
  async add(write: NamedWrite): Promise<void> {
    const { _all: all } = this;
    if (all.includes(keyOf(write))) return;
    if (!(await this._settings.setStringList(key, [...all, keyOf(write)]))) {
      await this.remove(write); // it would be taken for known
      throw new Error('Not stored');
    }
    this.notifyListeners();
  }

  /** One that stays by mistake costs a look into its record. */
  async remove(write: NamedWrite): Promise<void> {
    const { _all: all } = this;
    if (!all.includes(keyOf(write))) return;
    const rest = all.filter((one) => one !== keyOf(write));
    await this._settings.setStringList(key, rest).catch(() => false);
  }

  /** Somebody brings it to its end, such as its page as long as that is there. Gives the way to leave it. */
  attend(write: NamedWrite): () => void {
    const change = (by: number) => this._attended.set(keyOf(write), this.attendants(write) + by);
    change(1);
    return () => {
      change(-1);
      this.notifyListeners();
    };
  }

  attendants(write: NamedWrite): number {
    return this._attended.get(keyOf(write)) ?? 0;
  }

  private get _all(): readonly string[] {
    return this._settings.getStringList(key) ?? [];
  }
}

function keyOf({ owner, kind, name }: NamedWrite): string {
  return `${owner} ${kind} ${name}`;
}

import { ChangeNotifier } from '../../../base/change-notifier.ts';
import type { Clock } from '../../../base/clock.ts';
import { type JsonObject, type JsonValue, objectMap, textForm } from '../../../base/json.ts';
import { errorMessage } from '../../../data/error-message.ts';
import { isOvertaken, isPassing } from '../../../data/shop-failures.ts';
import { onLeave } from '../../../platform/follow-state.ts';
import type { Platform } from '../../../platform/platform.ts';
import type { AuthController } from '../../sign-in/auth-controller.ts';
import type { AddressDraftController, AddressSection } from '../address-draft-controller.ts';
import { AddressDrafts } from '../address-drafts.ts';
import { AddressField } from '../address-field.ts';
import { AddressLocation } from '../address-location.ts';
import { AddressMapConfig } from '../address-map-config.ts';
import { locationKey, plainFields } from '../address-snapshot.ts';
import { type AddressesPage, SectionSave } from './section-save.ts';
import { type ShownAddressField, ShownAddressFields } from './shown-address-fields.ts';

export interface AddressesOptions {
  readonly auth: AuthController;
  readonly platform: Pick<Platform, 'secureStore' | 'device'>;
  /** The map of the shop, for a profile that names none. */
  readonly addressMap: unknown;
  readonly section: string;
  /** Points on the map can be set. */
  readonly locations: boolean;
  readonly page: AddressesPage;
  readonly clock?: Clock;
}

/**
 * State of the form for the profile's billing and shipping address, with an offline draft for each. Late answers count
 * only for the session that opened the page.
 */
export class AddressesState extends ChangeNotifier {
  isCutOff = false;
  private readonly _auth: AuthController;
  private readonly _addressMap: unknown;
  private readonly _page: AddressesPage;
  private readonly _locations: boolean;
  private readonly _owner: number;
  private readonly _session: string | undefined;
  private readonly _stopFollowing: () => void;
  private readonly _drafts: AddressDrafts;
  private readonly _fields = new ShownAddressFields();
  private _section: AddressSection;
  private _schema: JsonObject = {};
  private _map: AddressMapConfig | undefined;
  private _loading = true;
  private _saving = false;
  private _offline = false;
  private _message: string | undefined;
  private _healing: Promise<void> | undefined;

  constructor(options: AddressesOptions) {
    super();
    const { auth, platform } = options;
    this._auth = auth;
    this._addressMap = options.addressMap;
    this._page = options.page;
    this._locations = options.locations;
    this._section = options.section === 'shipping' ? 'shipping' : 'billing';
    this._owner = auth.accountId;
    this._session = auth.sessionIdentity;
    this._drafts = new AddressDrafts({
      isActive: () => this.active,
      owner: this._owner,
      vault: platform.secureStore,
      clock: options.clock,
      onChange: this._draftChanged,
    });
    this._stopFollowing = onLeave(platform.device, () => void this.flushAll());
  }

  /** The page is there, and so is the account that opened it. */
  get active(): boolean {
    const { isMiniApp, hasAccount, sessionIdentity, accountId } = this._auth;
    return (
      !this.disposed &&
      this._owner >= 1 &&
      !isMiniApp &&
      hasAccount &&
      sessionIdentity === this._session &&
      accountId === this._owner
    );
  }

  get section(): AddressSection {
    return this._section;
  }

  set section(section: AddressSection) {
    if (this._saving) return;
    this._section = section;
    this._message = undefined;
    this.notifyListeners();
  }

  /** The draft on the screen. */
  get draft(): AddressDraftController | undefined {
    return this._drafts.of(this._section);
  }

  get addressMap(): AddressMapConfig | undefined {
    return this._map;
  }

  get locations(): boolean {
    return this._locations;
  }

  get loading(): boolean {
    return this._loading;
  }

  get saving(): boolean {
    return this._saving;
  }

  /** The account could not be asked; what is shown was known before. */
  get offline(): boolean {
    return this._offline;
  }

  get message(): string | undefined {
    return this._message;
  }

  /** The shop says which fields there are. */
  get hasSchema(): boolean {
    return Object.keys(this._schema).length > 0;
  }

  get values(): JsonObject {
    return plainFields(this.draft?.working ?? {});
  }

  get location(): AddressLocation | undefined {
    return AddressLocation.fromJson(this.draft?.working[locationKey]);
  }

  get fields(): readonly ShownAddressField[] {
    const { values, _section: section } = this;
    return this._fields.of(section, this._schema[section], values);
  }

  get canSave(): boolean {
    const { draft } = this;
    return !this._saving && draft?.dirty === true && !draft.pending && draft.conflicts.size === 0;
  }

  get hasUnsavedWork(): boolean {
    return this._drafts.haveUnsavedWork;
  }

  /** Something was sent whose outcome is not known yet. */
  get awaitsOutcome(): boolean {
    return this._saving || this._drafts.awaitOutcome;
  }

  /** What the account said last of a section's field, or of its point. */
  inAccount(key: string): JsonValue {
    const { profile } = this._auth;
    if (key === locationKey) return objectMap(profile.address_locations)[this._section] ?? null;
    return objectMap(profile[this._section])[key] ?? null;
  }

  labelOf(key: string): string {
    if (key === locationKey) return 'نقطه روی نقشه';
    const fields = AddressField.listOf(this._schema[this._section], {});
    return fields.find((field) => field.key === key)?.label ?? 'بخش نشانی';
  }

  /** Asks the account, and brings both drafts in line with it. */
  async load(): Promise<void> {
    this._loading = true;
    this._message = undefined;
    this.notifyListeners();
    await this._healing;
    await this._load();
  }

  /** The next look at the account also settles a save without an answer. */
  async heal(): Promise<void> {
    if (this._loading || this._saving || !this.active) return;
    this._healing = this._load();
    await this._healing;
    this._healing = undefined;
  }

  change(key: string, text: string): void {
    const { draft } = this;
    this._fields.changed(this._section, key, text);
    // A province belongs to its country.
    if (key === 'country' && text !== textForm(this.values.country)) draft?.edit('state', '');
    draft?.edit(key, text);
  }

  /** Sends the section on the screen, after a look at what the account says now. */
  async save(): Promise<void> {
    const { draft, _section: section } = this;
    if (!this.active || this._saving || !draft || !this._page.validate()) return;
    this._saving = true;
    this._message = undefined;
    this.notifyListeners();
    await this._healing;
    const { _auth: auth, _page: page, _locations: locations } = this;
    const save = new SectionSave({ auth, draft, page, locations, isActive: () => this.active });
    try {
      await this._refresh();
      if (!this.active) return;
      this._offline = false;
      await this._applyProfile(true);
      if (this.active) this._message = await save.send(this._schema[section]);
    } catch (error) {
      this.isCutOff = isPassing(error);
      if (this.active) this._message = await save.failed(error);
    }
    if (!this.active) return;
    this._saving = false;
    this.notifyListeners();
    if (this._message !== undefined) this._page.showTop();
  }

  /** Gives up the edits of the section on the screen. */
  async discard(): Promise<void> {
    // What could not be stored is told by the draft.
    await this.draft?.discard().catch(() => undefined);
  }

  /** Gives up all edits; fails when that can't be stored. */
  discardAll(): Promise<void> {
    return this._drafts.discard();
  }

  /** Whether everything is stored. */
  flushAll(): Promise<boolean> {
    return this._drafts.flush();
  }

  /** Tries again what the draft on the screen could not do: to store itself, or to be read. */
  async retryStorage(): Promise<void> {
    if (this.draft?.ready) await this.flushAll();
    else await this.load();
  }

  /** Makes the section editable again when what was stored of it can't be read. */
  async dropStoredDraft(): Promise<void> {
    // A store that fails here as well says so when it is read again.
    await this.draft?.dropStored().catch(() => undefined);
    if (this.active) await this.load();
  }

  override dispose(): void {
    this._stopFollowing();
    this._drafts.dispose();
    super.dispose();
  }

  private readonly _draftChanged = () => {
    if (!this.active) return;
    this._fields.follow((section, key) => this._drafts.of(section)?.working[key]);
    this.notifyListeners();
  };

  private async _load(): Promise<void> {
    let isFresh = false;
    try {
      await this._refresh();
      isFresh = true;
      if (this.active) this._offline = false;
      this._message = undefined;
      this.isCutOff = false;
    } catch (error) {
      if (!this.active) return;
      this._offline = true;
      this._message = errorMessage(error, 'دریافت نشانی‌ها انجام نشد. دوباره تلاش کنید.');
      this.isCutOff = isPassing(error);
    }
    if (!this.active) return;
    try {
      await this._applyProfile(isFresh);
    } catch {
      this._message = 'به‌روزرسانی پیش‌نویس کامل نشد. دوباره تلاش کنید.';
    }
    if (!this.active) return;
    this._loading = false;
    this.notifyListeners();
  }

  private async _refresh(): Promise<void> {
    try {
      await this._auth.refreshProfile();
    } catch (error) {
      // Another part of the application has asked meanwhile, so that this answer did not count.
      if (!isOvertaken(error) || !this.active) throw error;
      await this._auth.refreshProfile();
    }
  }

  private async _applyProfile(isFresh: boolean): Promise<void> {
    const { profile } = this._auth;
    this._schema = objectMap(profile.address_schema);
    this._map = AddressMapConfig.fromJson(profile.address_map ?? this._addressMap);
    await this._drafts.follow(profile, isFresh);
    this._draftChanged();
  }
}

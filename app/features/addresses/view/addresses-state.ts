import { ChangeNotifier, ValueNotifier } from '../../../base/change-notifier.ts';
import type { Clock } from '../../../base/clock.ts';
import { latinDigits } from '../../../base/digits.ts';
import { type JsonObject, type JsonValue, objectMap, textForm } from '../../../base/json.ts';
import { plainText } from '../../../base/plain-text.ts';
import { isPassing } from '../../../data/passing-failure.ts';
import { AuthFailure } from '../../../data/session/auth-failure.ts';
import { toldMessage } from '../../../data/told-message.ts';
import { persianPhoneDisplay } from '../../../design/text/phone-numbers.ts';
import { onLeave } from '../../../platform/follow-state.ts';
import type { Platform } from '../../../platform/platform.ts';
import type { AuthController } from '../../sign-in/auth-controller.ts';
import { AddressDraftController, type AddressSection } from '../address-draft-controller.ts';
import type { AddressDraftSave } from '../address-draft-save.ts';
import { AddressField } from '../address-field.ts';
import { AddressLocation } from '../address-location.ts';
import { AddressMapConfig } from '../address-map-config.ts';
import { locationKey, plainFields } from '../address-snapshot.ts';
import { orderedAddressFields } from '../ordered-address-fields.ts';

/** What the page does for its state while an address is saved. */
export interface AddressesPage {
  /** Checks the form as it is on the screen, and shows what is wrong. */
  validate(): boolean;
  /** Ends when the form shows what it has been given. */
  drawn(): Promise<void>;
  toast(message: string, kind: 'info' | 'success'): void;
  /** There is a message at the top. */
  showTop(): void;
}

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

/** A field of the form. */
export interface ShownAddressField {
  /** A new one makes the control begin afresh. */
  readonly identity: string;
  readonly record: JsonObject;
  readonly controller: ValueNotifier<string> | undefined;
}

/** What stands in a text field, also while the other section is on the screen. */
interface FieldText {
  readonly section: AddressSection;
  readonly key: string;
  readonly controller: ValueNotifier<string>;
}

const sections = ['billing', 'shipping'] as const;

/** By these the account says that it has stored nothing. */
const refusals: readonly unknown[] = [
  'unsupported_profile_field',
  'invalid_address',
  'invalid_country',
  'unsupported_address_field',
  'invalid_address_location',
];

/**
 * The two addresses of the profile, edited through a draft each. Whatever arrives after the shopper has signed out or
 * left changes nothing any more.
 */
export class AddressesState extends ChangeNotifier {
  isCutOff = false;
  private readonly _auth: AuthController;
  private readonly _platform: AddressesOptions['platform'];
  private readonly _addressMap: unknown;
  private readonly _page: AddressesPage;
  private readonly _clock: Clock | undefined;
  private readonly _locations: boolean;
  private readonly _owner: number;
  private readonly _session: string | undefined;
  private readonly _stopFollowing: () => void;
  private readonly _drafts = new Map<AddressSection, AddressDraftController>();
  private readonly _texts = new Map<string, FieldText>();
  /** What the shopper sees in the fields with a choice, and how often it was changed by somebody else. */
  private readonly _choices = new Map<string, { readonly shown: string; readonly edition: number }>();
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
    this._platform = platform;
    this._addressMap = options.addressMap;
    this._page = options.page;
    this._clock = options.clock;
    this._locations = options.locations;
    this._section = options.section === 'shipping' ? 'shipping' : 'billing';
    this._owner = auth.accountId;
    this._session = auth.sessionIdentity;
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
    return this._drafts.get(this._section);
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
    const country = textForm(values.country);
    return orderedAddressFields(this._schema[section], country).map((record) => {
      const key = textForm(record.key);
      const place = `address.${section}.${key}`;
      if (new AddressField(record, values).options.length > 0) {
        const edition = this._editionOf(`${section}.${key}`, textForm(values[key]));
        const owner = key === 'country' ? '' : country;
        return { record, identity: `${place}.options.${owner}.${edition}`, controller: undefined };
      }
      const identity = key === 'state' ? `${place}.${country}` : place;
      return { record, identity, controller: this._controllerOf(section, key, values[key]) };
    });
  }

  get canSave(): boolean {
    const { draft } = this;
    return !this._saving && draft?.dirty === true && !draft.pending && draft.conflicts.size === 0;
  }

  get hasUnsavedWork(): boolean {
    return [...this._drafts.values()].some((draft) => draft.hasUnsavedWork);
  }

  /** Something was sent whose outcome is not known yet. */
  get awaitsOutcome(): boolean {
    return this._saving || [...this._drafts.values()].some((draft) => draft.pending);
  }

  /** What the account said last of a section's field, or of its point. */
  inAccount(key: string): JsonValue {
    const { profile } = this._auth;
    if (key === locationKey) return objectMap(profile.address_locations)[this._section] ?? null;
    return objectMap(profile[this._section])[key] ?? null;
  }

  labelOf(key: string): string {
    if (key === locationKey) return 'نقطه روی نقشه';
    const field = orderedAddressFields(this._schema[this._section], '').find((known) => known.key === key);
    return field ? plainText(field.label) : 'بخش نشانی';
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
      this._message = toldMessage(error, 'دریافت نشانی‌ها انجام نشد. دوباره تلاش کنید.');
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

  change(key: string, text: string): void {
    const { draft } = this;
    const name = `${this._section}.${key}`;
    const choice = this._choices.get(name);
    if (choice) this._choices.set(name, { ...choice, shown: text });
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
    const progress: SaveProgress = { save: undefined, isAccepted: false };
    try {
      this._message = await this._send(draft, section, progress);
    } catch (error) {
      this.isCutOff = isPassing(error);
      if (this.active) await this._failed(draft, progress, error);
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
  async discardAll(): Promise<void> {
    for (const draft of this._drafts.values()) await draft.discard();
  }

  /** Whether everything is stored. */
  async flushAll(): Promise<boolean> {
    const flushes = await Promise.allSettled([...this._drafts.values()].map((draft) => draft.flush()));
    return flushes.every(({ status }) => status === 'fulfilled');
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
    for (const draft of this._drafts.values()) {
      draft.removeListener(this._draftChanged);
      // Its last words are written as long as this page counts as being there.
      draft.dispose();
    }
    super.dispose();
  }

  private readonly _draftChanged = () => {
    if (!this.active) return;
    for (const { section, key, controller } of this._texts.values()) {
      // A field that the draft lacks, or lacks again, is empty.
      const value = this._drafts.get(section)?.working[key];
      if (!isShown(key, controller.value, value)) controller.value = shownText(key, value);
    }
    this.notifyListeners();
  };

  /** Rises when the field must be drawn anew to show its value. */
  private _editionOf(name: string, value: string): number {
    const known = this._choices.get(name) ?? { shown: value, edition: 0 };
    const choice = known.shown === value ? known : { shown: value, edition: known.edition + 1 };
    this._choices.set(name, choice);
    return choice.edition;
  }

  private _controllerOf(
    section: AddressSection,
    key: string,
    value: JsonValue | undefined,
  ): ValueNotifier<string> {
    const name = `${section}.${key}`;
    const known = this._texts.get(name);
    if (known) return known.controller;
    const controller = new ValueNotifier(shownText(key, value));
    this._texts.set(name, { section, key, controller });
    return controller;
  }

  private async _refresh(): Promise<void> {
    try {
      await this._auth.refreshProfile();
    } catch (error) {
      // Another part of the application has asked meanwhile, so that this answer did not count.
      if (!(error instanceof AuthFailure) || error.status !== 409 || !this.active) throw error;
      await this._auth.refreshProfile();
    }
  }

  private async _applyProfile(isFresh: boolean): Promise<void> {
    const { profile } = this._auth;
    this._schema = objectMap(profile.address_schema);
    this._map = AddressMapConfig.fromJson(profile.address_map ?? this._addressMap);
    for (const section of sections) {
      const draft = this._draftOf(section);
      const values = objectMap(profile[section]);
      const point = AddressLocation.fromJson(objectMap(profile.address_locations)[section]);
      if (!draft.ready) await draft.restore(values, point, isFresh);
      else if (isFresh) await draft.rebase(values, point);
      if (!this.active) return;
    }
    this._draftChanged();
  }

  private _draftOf(section: AddressSection): AddressDraftController {
    const known = this._drafts.get(section);
    if (known) return known;
    const draft = new AddressDraftController({
      isActive: () => this.active,
      owner: this._owner,
      section,
      vault: this._platform.secureStore,
      ...(this._clock && { clock: this._clock }),
    });
    draft.addListener(this._draftChanged);
    this._drafts.set(section, draft);
    return draft;
  }

  /** Gives what the shopper must look at before anything can be sent. */
  private async _send(
    draft: AddressDraftController,
    section: AddressSection,
    progress: SaveProgress,
  ): Promise<string | undefined> {
    await this._refresh();
    if (!this.active) return undefined;
    this._offline = false;
    await this._applyProfile(true);
    if (!this.active) return undefined;
    if (draft.pending) return 'ابتدا نتیجه ذخیره قبلی را بررسی کنید.';
    if (draft.conflicts.size > 0) return 'نشانی حساب تغییر کرده است. موارد مشخص‌شده را بررسی کنید.';
    await this._page.drawn();
    if (!this.active || !this._page.validate()) return undefined;
    if (!draft.dirty) {
      this._page.toast('نشانی به‌روز است.', 'info');
      return undefined;
    }
    const save = await draft.captureSave();
    if (!save || !this.active) return undefined;
    progress.save = save;
    const { changes, location, locationChanged } = save;
    const known = orderedAddressFields(this._schema[section], '').map(({ key }) => key);
    const isEditable = Object.keys(changes).every((key) => known.includes(key));
    if (!isEditable || (locationChanged && !this._locations)) {
      await draft.rejectSave(save).catch(() => undefined); // the draft tells
      return 'بخش‌های قابل ویرایش تغییر کرده‌اند. پیش‌نویس را بررسی کنید.';
    }
    await this._auth.saveProfile({
      ...(Object.keys(changes).length > 0 && { [section]: changes }),
      ...(locationChanged && { address_locations: { [section]: location?.toJson() ?? null } }),
    });
    if (!this.active) return undefined;
    progress.isAccepted = true;
    const { profile } = this._auth;
    const point = AddressLocation.fromJson(objectMap(profile.address_locations)[section]);
    await draft.confirmSaved(save, objectMap(profile[section]), point);
    if (this.active) this._page.toast('نشانی ذخیره شد.', 'success');
    return undefined;
  }

  private async _failed(
    draft: AddressDraftController,
    { save, isAccepted }: SaveProgress,
    error: unknown,
  ): Promise<void> {
    const isRefused =
      error instanceof AuthFailure && [400, 422].includes(error.status) && refusals.includes(error.body.code);
    // The save then stays open, and is settled by the next look at the account.
    if (save && isRefused) await draft.rejectSave(save).catch(() => undefined);
    if (isAccepted) this._message = 'نشانی در حساب ثبت شد، اما به‌روزرسانی پیش‌نویس کامل نشد.';
    else {
      this._message = toldMessage(
        error,
        save
          ? 'نتیجه ذخیره مشخص نیست. پیش‌نویس محفوظ است؛ وضعیت را بررسی کنید.'
          : 'دریافت آخرین نشانی انجام نشد. پیش‌نویس شما محفوظ است.',
      );
    }
  }
}

interface SaveProgress {
  /** Recorded, and sent or about to be. */
  save: AddressDraftSave | undefined;
  /** The account has it. */
  isAccepted: boolean;
}

function shownText(key: string, value: JsonValue | undefined): string {
  const text = textForm(value);
  return key === 'phone' ? persianPhoneDisplay(text, { groupLandline: false }) : text;
}

/** A phone number stands there in other digits than it is stored in: that is no reason to write it anew. */
function isShown(key: string, shown: string, value: JsonValue | undefined): boolean {
  const text = shownText(key, value);
  return key === 'phone' ? latinDigits(shown) === latinDigits(text) : shown === text;
}

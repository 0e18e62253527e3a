import type { Clock } from '../../base/clock.ts';
import { type JsonObject, objectMap } from '../../base/json.ts';
import type { SecureStore } from '../../platform/platform.ts';
import { AddressDraftController, type AddressSection } from './address-draft-controller.ts';
import { AddressLocation } from './address-location.ts';

interface AddressDraftsOptions {
  readonly isActive: () => boolean;
  /** The account's number. */
  readonly owner: number;
  readonly vault: SecureStore;
  readonly clock: Clock | undefined;
  readonly onChange: () => void;
}

const sections = ['billing', 'shipping'] as const;

/** The offline drafts of an account's billing and shipping address. There are none until its profile is known. */
export class AddressDrafts {
  private readonly _options: AddressDraftsOptions;
  private readonly _drafts = new Map<AddressSection, AddressDraftController>();

  constructor(options: AddressDraftsOptions) {
    this._options = options;
  }

  of(section: AddressSection): AddressDraftController | undefined {
    return this._drafts.get(section);
  }

  get haveUnsavedWork(): boolean {
    return this._all.some((draft) => draft.hasUnsavedWork);
  }

  /** Something was sent whose outcome is not known yet. */
  get awaitOutcome(): boolean {
    return this._all.some((draft) => draft.pending);
  }

  /** Brings both in line with the account. `isFresh` tells that it was just asked. */
  async follow(profile: JsonObject, isFresh: boolean): Promise<void> {
    for (const section of sections) {
      const draft = this._drafts.get(section) ?? this._begin(section);
      const { values, point } = addressInProfile(profile, section);
      if (!draft.ready) await draft.restore(values, point, isFresh);
      else if (isFresh) await draft.rebase(values, point);
      if (!this._options.isActive()) return;
    }
  }

  /** Gives up all edits; fails when that can't be stored. */
  async discard(): Promise<void> {
    for (const draft of this._all) await draft.discard();
  }

  /** Whether everything is stored. */
  async flush(): Promise<boolean> {
    const flushes = await Promise.allSettled(this._all.map((draft) => draft.flush()));
    return flushes.every(({ status }) => status === 'fulfilled');
  }

  /** Their last words are written as long as they count as active. */
  dispose(): void {
    for (const draft of this._all) {
      draft.removeListener(this._options.onChange);
      draft.dispose();
    }
  }

  private get _all(): readonly AddressDraftController[] {
    return [...this._drafts.values()];
  }

  private _begin(section: AddressSection): AddressDraftController {
    const { isActive, owner, vault, clock, onChange } = this._options;
    const draft = new AddressDraftController({ isActive, owner, section, vault, ...(clock && { clock }) });
    draft.addListener(onChange);
    this._drafts.set(section, draft);
    return draft;
  }
}

/** A section's fields and map point in the profile. */
export function addressInProfile(profile: JsonObject, section: AddressSection) {
  return {
    values: objectMap(profile[section]),
    point: AddressLocation.fromJson(objectMap(profile.address_locations)[section]),
  };
}

import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { textForm } from '../app/base/json.ts';
import type { PushPayload, Unread, UnreadMap } from '../app/platform/phone-methods.ts';
import type { HostChannels } from './host-channels.ts';
import { readState, writeState } from './state-file.ts';

export interface PhoneNotification {
  /** The event's id, or the story's. */
  readonly id: string;
  readonly text: string;
  /** Nothing for a story. */
  readonly payload: PushPayload | undefined;
}

/** What outlives a restart of the phone. */
interface Kept {
  readonly installationId: string;
  registered: boolean;
  topics: readonly string[];
  /** As the push client numbers it: 0 is denied, 1 authorized, 3 denied for good, anything else not asked yet. */
  permission: number;
  binding: { readonly id: string; readonly expiresAt: number } | null;
  stories: { requested: boolean; discovery: boolean; retiring: boolean };
  releases: { requested: boolean; retiring: boolean; lastVersion: number; receivedAt: number };
  catalog: { requested: boolean; retiring: boolean };
}

export const topics = {
  stories: 'zelvora_stories',
  releases: 'zelvora_direct_releases',
  catalog: 'zelvora_catalog_refresh',
};

const plainText = 'وضعیت سفارش شما تغییر کرد.';
const events = 'zelvora/push/events';

/** The phone's push service and its notifications, as they go on while the application is closed. */
export class PhoneNotifications {
  /** Whether the phone has a push service at all. */
  available = true;
  /** The number on the application's icon. */
  badge = 0;
  private _shown: readonly PhoneNotification[] = [];
  private _openedOrder: PushPayload | undefined;
  private _openedStory: string | undefined;
  /** Events that the application shows by itself. */
  private readonly _claimed = new Set<string>();
  private readonly _channels: HostChannels;
  private readonly _inFront: () => boolean;
  private readonly _file: string;
  private readonly _kept: Kept;

  constructor(folder: string, channels: HostChannels, inFront: () => boolean) {
    this._file = join(folder, 'push.json');
    this._channels = channels;
    this._inFront = inFront;
    this._kept = {
      installationId: randomBytes(16).toString('base64url'),
      registered: false,
      topics: [],
      permission: -1,
      binding: null,
      stories: { requested: false, discovery: false, retiring: false },
      releases: { requested: false, retiring: false, lastVersion: 0, receivedAt: 0 },
      catalog: { requested: false, retiring: false },
      ...(readState(this._file) as Partial<Kept>),
    };
  }

  /** Read it freely; change it through `keep`. */
  get kept(): Readonly<Kept> {
    return this._kept;
  }

  keep(changes: Partial<Omit<Kept, 'installationId'>>): void {
    Object.assign(this._kept, changes);
    writeState(this._file, this._kept);
  }

  /** The newest first. */
  get shown(): readonly PhoneNotification[] {
    return this._shown;
  }

  get allowed(): boolean {
    return this._kept.permission === 1 || this._kept.permission === 2;
  }

  // What comes from outside

  /** A push message for one installation. Only those of the present binding are let in. */
  async receive(target: string, payload: PushPayload): Promise<void> {
    const { binding, installationId, registered } = this._kept;
    const isOurs = registered && target === installationId && binding?.id === payload.binding_id;
    if (!isOurs || binding.expiresAt <= Date.now()) return;
    const isShownInside = this._inFront() && this._channels.isHeard(events);
    if (!isShownInside && !this._claimed.has(payload.event_id) && payload.kind === 'order.updated')
      this._show({ id: payload.event_id, text: plainText, payload });
    await this._channels.emit(events, { data: payload, opened: false });
    await this._channels.emit(events, 'account.hint.received');
  }

  async receiveStory(id: string): Promise<void> {
    if (this._kept.topics.includes(topics.stories))
      this._show({ id, text: 'نگاه تازه‌ای منتشر شد.', payload: undefined });
  }

  async receiveRelease(version: number): Promise<void> {
    if (!this._kept.topics.includes(topics.releases)) return;
    this.keep({ releases: { ...this._kept.releases, lastVersion: version, receivedAt: Date.now() } });
    await this._channels.emit(events, 'direct.release.received');
  }

  /** The shopper taps a notification; false when it is not there. */
  async tap(id: string): Promise<boolean> {
    const tapped = this._shown.find((notification) => notification.id === id);
    if (!tapped) return false;
    this._hide(id);
    this._claimed.add(id); // she knows of it
    const isOpen = this._channels.isHeard(events);
    if (!tapped.payload) {
      this._openedStory = tapped.id;
      await this._channels.emit(events, 'story.opened');
    } else if (isOpen) await this._channels.emit(events, { data: tapped.payload, opened: true });
    else this._openedOrder = tapped.payload;
    return true;
  }

  // What the application does

  bind(id: string, expiresAt: number): void {
    this.keep({ binding: { id, expiresAt } });
    this._keepOrdersOf(id);
  }

  /** Nobody is to be told any more; what was shown for the one before goes. */
  clearBinding(): void {
    this.badge = 0;
    this._keepOrdersOf(undefined);
    if (this._kept.binding) this.keep({ binding: null });
  }

  /** What the shopper has tapped while the application was closed, if that is still meant for her. */
  get openedEvent(): string | null {
    const { binding } = this._kept;
    const isLive = binding !== null && binding.expiresAt > Date.now();
    return isLive && this._openedOrder?.binding_id === binding.id ? this._openedOrder.event_id : null;
  }

  takeOpenedOrder(bindingId: string): PushPayload | null {
    const opened = this._openedOrder;
    this._openedOrder = undefined;
    return opened?.binding_id === bindingId ? opened : null;
  }

  takeOpenedStory(): string | null {
    const opened = this._openedStory;
    this._openedStory = undefined;
    return opened ?? null;
  }

  /** True once for an event that no notification tells of. */
  claim(bindingId: string, eventId: string): boolean {
    const isShown = this._shown.some(({ id }) => id === eventId);
    if (this._kept.binding?.id !== bindingId || isShown || this._claimed.has(eventId)) return false;
    this._claimed.add(eventId);
    return true;
  }

  orderHint(bindingId: string): string | null {
    const hint = this._shown.find(({ payload }) => payload?.binding_id === bindingId);
    return hint?.id ?? null;
  }

  setUnread(argument: Unread<UnreadMap>): void {
    const count = argument ?? {};
    if (this._kept.binding?.id !== count.binding_id) return;
    this.badge = Number(count.unread_count);
    const hint = textForm(count.expected_hint);
    if (count.hint_read === true) this._hide(hint);
    if (typeof count.verified_event !== 'string') return;
    const label = textForm(count.status_label);
    const text = label ? `وضعیت سفارش شما · ${label}` : plainText;
    this._shown = this._shown.map((shown) =>
      shown.id === count.verified_event ? { ...shown, text } : shown,
    );
  }

  private _show(notification: PhoneNotification): void {
    if (!this.allowed || this._shown.some(({ id }) => id === notification.id)) return;
    this._shown = [notification, ...this._shown];
  }

  /** A notification of anybody else's order would lead nowhere. */
  private _keepOrdersOf(binding: string | undefined): void {
    this._shown = this._shown.filter(({ payload }) => !payload || payload.binding_id === binding);
  }

  private _hide(id: string): void {
    this._shown = this._shown.filter((notification) => notification.id !== id);
  }
}

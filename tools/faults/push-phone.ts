import { Broadcast } from '../../app/base/broadcast.ts';
import type { PushTransport, UnreadCount } from '../../app/features/push/firebase-push-transport.ts';
import { PushEnvelope } from '../../app/features/push/push-envelope.ts';
import type { ShopPush } from '../../sample-shop/state/push-installations.ts';

/** What the phone itself knows of push messages; it goes on when the application is killed. */
export class PushPhone {
  /** The application as it runs now. */
  transport: PushTransport | undefined;
  target = 'installation-of-a-phone';
  private _binding: string | undefined;
  private readonly _shown = new Set<string>();
  private readonly _claimed = new Set<string>();
  private readonly _onShow: (eventId: string) => void;

  constructor(onShow: (eventId: string) => void) {
    this._onShow = onShow;
  }

  /** The application has been killed. */
  close(): void {
    this.transport = undefined;
  }

  /** The application begins to listen. */
  open(): PushTransport {
    const transport: PushTransport = {
      installationIds: new Broadcast(),
      envelopes: new Broadcast(),
      accountHints: new Broadcast(),
      initialize: async () => true,
      register: async () => this.target,
      unregister: async () => undefined,
      permission: async () => true,
      bind: async (bindingId) => {
        if (this.transport === transport) this._binding = bindingId;
      },
      clearBinding: async () => {
        if (this.transport === transport) this._binding = undefined;
      },
      setUnread: async ({ expectedHint, hintRead }: UnreadCount) => {
        if (hintRead && expectedHint !== undefined) this._shown.delete(expectedHint);
      },
      activeOrderHint: async () => [...this._shown].at(-1),
      claimForeground: async (bindingId, eventId) => {
        const isTaken = this._shown.has(eventId) || this._claimed.has(eventId);
        if (bindingId !== this._binding || isTaken) return false;
        this._claimed.add(eventId);
        return true;
      },
    };
    this.transport = transport;
    return transport;
  }

  /** A push message arrives: the application hears it, or the phone shows it where none runs. */
  receive({ target, payload }: ShopPush): void {
    const { event_id: eventId, binding_id: bindingId } = payload;
    if (target !== this.target || bindingId !== this._binding) return;
    const envelope = PushEnvelope.parse(payload, false);
    if (this.transport && envelope) this.transport.envelopes.add(envelope);
    else if (!this._shown.has(eventId) && !this._claimed.has(eventId)) {
      this._shown.add(eventId);
      this._onShow(eventId);
    }
  }
}
